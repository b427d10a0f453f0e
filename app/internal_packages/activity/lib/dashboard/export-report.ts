import { Platform, localized } from 'quenby-exports';
import { messagesBetween, type MessageSpan } from './messages-between';
import { REPORT_HEADER, reportLine } from './report';

const FILE_NAME = 'report.csv';
/** By then the browser has taken it. */
const DOWNLOAD_TAKEN_AFTER_MS = 10_000;

/** Saves the raw data of a timespan where the person wants it. */
export async function exportReport(span: MessageSpan, signal: AbortSignal): Promise<void> {
  if (Platform.isBrowser()) {
    await download(span, signal);
    return;
  }
  await AppEnv.showSaveDialog({ defaultPath: FILE_NAME }, path => {
    if (path) void write(path, span, signal);
  });
}

async function write(path: string, span: MessageSpan, signal: AbortSignal): Promise<void> {
  const { filesBridge } = Platform;
  try {
    await filesBridge.write(path, REPORT_HEADER);
    for await (const messages of messagesBetween(span, signal)) {
      await filesBridge.append(path, messages.map(reportLine).join(''));
    }
  } catch (error) {
    const { message } = error as Error;
    void AppEnv.showErrorDialog({
      title: localized('Export Failed'),
      message: localized(
        'Quenby was unable to write to the file location you specified (%@).Try choosing another location.\n\n%@',
        path,
        message,
      ),
    });
  }
}

async function download(span: MessageSpan, signal: AbortSignal): Promise<void> {
  const lines = [REPORT_HEADER];
  for await (const messages of messagesBetween(span, signal)) {
    lines.push(...messages.map(reportLine));
  }
  if (signal.aborted) return;
  const report = new Blob(lines, { type: 'text/csv;charset=utf-8' });
  const href = URL.createObjectURL(report);
  Object.assign(document.createElement('a'), { href, download: FILE_NAME }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_TAKEN_AFTER_MS);
}
