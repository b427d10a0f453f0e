/** A terminal that has gone, or a disk that is full: no reason to end with unsaved mail. */
const HARMLESS = ['EPIPE', 'EROFS', 'EIO', 'ENOSPC', 'EBADF'];

/**
 * Keeps what we write private, and the process alive when nobody reads its output any more.
 *
 * @returns the person's own file mask
 */
export function hardenProcess(): number {
  for (const stream of [process.stdout, process.stderr]) {
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (!HARMLESS.includes(error.code ?? '')) throw error;
    });
  }
  // The engines inherit it: their database and attachments are the person's alone.
  return process.platform === 'win32' ? process.umask() : process.umask(0o077);
}
