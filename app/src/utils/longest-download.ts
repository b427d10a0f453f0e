/** Until the mail server has got to them. In milliseconds. */
const BEFORE_BEGIN = 20_000;
/** In each second, on a line of a quarter of a megabit: files travel as text, which is a third longer. */
const SLOWEST_BYTES = 23_000;

/**
 * How long to wait for a file of a message before it counts as out of reach, in milliseconds. All files of the message
 * may come before it.
 */
export function longestDownload(files: readonly { readonly size?: number }[]): number {
  const bytes = files.reduce((sum, { size = 0 }) => sum + size, 0);
  return BEFORE_BEGIN + (bytes / SLOWEST_BYTES) * 1000;
}
