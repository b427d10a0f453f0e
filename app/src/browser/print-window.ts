/*
 * Opens a print window through the host and gives it a callback that saves its page as a PDF. The
 * callback asks for a path, renders, writes, and reports a failure in a message box.
 */
import { writeFile } from 'node:fs/promises';
import type { DesktopHost, HostWindow } from '../../../host/contract';
import { localized } from '../intl';
import type { PrintNames } from '../platform/application-requests';

/** Shows a page as it will be on paper. The window that asked for it may close before this one. */
export function openPrintWindow(host: DesktopHost, pagePath: string, names: PrintNames): void {
  const { title, pdfName } = names;
  const savePDF = async (window: HostWindow, render: () => Promise<Uint8Array>) => {
    const path = await host.dialogs.save({ defaultPath: pdfName }, window);
    // Without a path the person has cancelled, so nothing is rendered and no message appears.
    if (!path) return;
    try {
      // Rendering finishes before the file is opened, so a failed render leaves an existing file
      // as it was.
      await writeFile(path, await render());
    } catch (error) {
      await tellOfFailure(host, window, error as Error);
    }
  };
  host.files.print(pagePath, title, savePDF);
}

async function tellOfFailure(host: DesktopHost, window: HostWindow, { message }: Error) {
  await host.dialogs.messageBox(
    {
      type: 'warning',
      buttons: [localized('Okay')],
      cancelId: 0,
      message: localized('Save as PDF Failed'),
      detail: localized(
        'Quenby could not generate the PDF. Please try again. If the problem persists, try printing to a PDF printer instead.\n\nError: %@',
        message,
      ),
    },
    window,
  );
}
