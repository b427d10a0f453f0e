/** A terminal that has gone, or a disk that is full: no reason to end with unsaved mail. */
const HARMLESS = ['EPIPE', 'EROFS', 'EIO', 'ENOSPC', 'EBADF'];

/** Keeps what we write private, and the process alive when nobody reads its output any more. */
export function hardenProcess(): void {
  for (const stream of [process.stdout, process.stderr]) {
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (!HARMLESS.includes(error.code ?? '')) throw error;
    });
  }
  // The engines inherit it: their database and attachments are the person's alone.
  if (process.platform !== 'win32') process.umask(0o077);
}
