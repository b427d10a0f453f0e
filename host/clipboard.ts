import type { ChromiumPage } from './chromium-page';
import type { HostClipboard, HostWindow } from './contract';

/**
 * The system's clipboard, which only a page can reach. Chromium lets none write that has no focus;
 * ours must also copy when the person has already turned to another window.
 */
export class Clipboard implements HostClipboard {
  constructor(
    private readonly pageOf: (window: HostWindow) => ChromiumPage | null,
    readonly writeSelection: (text: string) => void,
  ) {}

  writeText(window: HostWindow, text: string): Promise<void> {
    return this.run(window, `navigator.clipboard.writeText(${JSON.stringify(text)})`);
  }

  writeImage(window: HostWindow, address: string): Promise<void> {
    return this.run(window, `(${writePicture})(${JSON.stringify(address)})`);
  }

  private async run(window: HostWindow, expression: string): Promise<void> {
    const page = this.pageOf(window);
    if (!page) throw new Error('A window that has not opened yet cannot write to the clipboard');
    await page.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    try {
      await page.evaluate(`${expression}.then(() => null)`, { userGesture: true });
    } finally {
      page.tell('Emulation.setFocusEmulationEnabled', { enabled: false });
    }
  }
}

/** Runs in the page. Other programs understand PNG and little else. */
const writePicture = `async address => {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
  const canvas = document.createElement('canvas');
  canvas.width = picture.naturalWidth;
  canvas.height = picture.naturalHeight;
  canvas.getContext('2d').drawImage(picture, 0, 0);
  const png = await new Promise(resolve => canvas.toBlob(resolve, 'image/png'));
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
}`;
