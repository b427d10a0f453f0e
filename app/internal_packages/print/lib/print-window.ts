import { Platform, localized } from 'quenby-exports';
import { pageOf, type PrintRequest } from './print-page';

const { filesBridge, windowBridge } = Platform;

/** Systems accept no longer names, and letters may take four bytes. */
const LONGEST_NAME = 60;

/** One conversation that is about to be printed. Each has files of its own: two can be open at once. */
export class PrintWindow {
  constructor(private readonly request: PrintRequest) {}

  async load(): Promise<void> {
    const { request } = this;
    const { subject, printMessages } = request;
    const folder = `${await filesBridge.temporaryFolder()}/print-${crypto.randomUUID()}`;
    await filesBridge.makeFolder(folder);
    await filesBridge.write(`${folder}/print.messages.js`, `printMessages = ${printMessages};`);
    await filesBridge.write(`${folder}/print.html`, pageOf(request));
    windowBridge.openPrintWindow(`${folder}/print.html`, {
      title: `${localized('Print')} - ${subject}`,
      pdfName: `${[...subject.replaceAll('/', '-')].slice(0, LONGEST_NAME).join('')}.pdf`,
    });
  }
}
