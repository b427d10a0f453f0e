import { spawn } from 'node:child_process';

/**
 * The person's own file mask. We work with a stricter one, since our files hold mail; what they save
 * with a program that we open for them is their business. Read while the program loads, before its
 * main script changes the mask.
 */
const userFileMask = process.umask().toString(8);

/** The shell's status for a program that is not installed. */
const NOT_FOUND = 127;
/** Time in which a program that cannot do what it was asked for says so. */
const COMPLAINT_MS = 4000;

/**
 * Starts a program for the person, which lives on when we end. Resolves when it has done its work or
 * is still at it; rejects when it failed.
 */
export function runForUser(command: string, args: readonly string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    // The arguments never become part of the shell's text.
    const program = spawn(
      'sh',
      ['-c', `umask ${userFileMask}; exec "$@"`, 'sh', command, ...args],
      {
        detached: true,
        stdio: 'ignore',
      },
    );
    const timer = setTimeout(resolve, COMPLAINT_MS);
    program.once('error', reject);
    program.once('exit', (code, signal) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else if (code === NOT_FOUND) reject(new Error(`${command}: not found`));
      else reject(new Error(`${command} ended with ${signal ?? code}`));
    });
    program.unref();
  });
}
