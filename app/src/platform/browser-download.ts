/** The browser reads what it saves after the page has gone on. */
const KEPT_FOR_MS = 10_000;

/**
 * Has the browser save something under this name, where it keeps downloads.
 *
 * @param content the bytes, or the address that they have
 */
export function browserDownload(filename: string, content: Blob | string): void {
  const address = typeof content === 'string' ? content : URL.createObjectURL(content);
  const link = document.createElement('a');
  Object.assign(link, { href: address, download: filename || 'download', hidden: true });
  document.body.append(link);
  link.click();
  link.remove();
  if (address !== content) setTimeout(() => URL.revokeObjectURL(address), KEPT_FOR_MS);
}
