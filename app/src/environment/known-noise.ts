/** Errors that nobody can mend: the engine's notices, missing files, and refused passwords. */
export function isKnownNoise(error: unknown): boolean {
  const text = String(error).toLowerCase();
  const names = (...words: string[]) => words.every(word => text.includes(word));
  return (
    names('resizeobserver') ||
    names('resize observer') ||
    names('enoent') ||
    names('authentication error') ||
    names('check your username and password') ||
    names('smtp', 'authentication')
  );
}

const FAULTS_OF_THE_DISK = [
  'EROFS',
  'EPIPE',
  'ENOSPC',
  'EBUSY',
  'EACCES',
  'UNKNOWN: unknown error, open',
];

/** A full or locked disk is not the program's fault. */
export function isFaultOfTheDisk(error: unknown): boolean {
  const { message } = Object(error) as Partial<Error>;
  return typeof message === 'string' && FAULTS_OF_THE_DISK.some(start => message.startsWith(start));
}
