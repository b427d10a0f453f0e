import { spawn, type ChildProcess } from 'node:child_process';

/**
 * The person's own file mask. We work with a stricter one, since our files hold mail; what they save
 * with a program that we open for them is their business.
 */
let userFileMask = process.umask();

/** For a program whose main script had made the mask stricter before this module was loaded. */
export function rememberFileMask(mask: number) {
  userFileMask = mask;
}

/** That of a new file for which the person has chosen a place. */
export const userFileMode = () => 0o666 & ~userFileMask;

/** The shell's status for a program that is not installed. */
const NOT_FOUND = 127;
/** Time in which a program that cannot do what it was asked for says so. */
const COMPLAINT_MS = 4000;

/** Starts a program that outlives us, and works with the person's own file mask. */
export function spawnForUser(command: string, args: readonly string[]): ChildProcess {
  // The arguments never become part of the shell's text.
  const script = `umask ${userFileMask.toString(8)}; exec "$@"`;
  const program = spawn('sh', ['-c', script, 'sh', command, ...args], {
    detached: true,
    stdio: 'ignore',
  });
  program.unref();
  return program;
}

/** Resolves when the program has done its work or is still at it; rejects when it failed. */
export function runForUser(command: string, args: readonly string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const program = spawnForUser(command, args);
    const timer = setTimeout(resolve, COMPLAINT_MS);
    program.once('error', reject);
    program.once('exit', (code, signal) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else if (code === NOT_FOUND) reject(new Error(`${command}: not found`));
      else reject(new Error(`${command} ended with ${signal ?? code}`));
    });
  });
}
