/** Where things lie, and how the commands run other programs. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** The runnable program; `QUENBY_DIST` puts it elsewhere, so that two builds don't meet. */
export const dist = resolve(process.env.QUENBY_DIST || join(root, 'dist'));

/**
 * Runs a program to its end, in this terminal, and hands on the signals that reach us.
 * Resolves with its exit status. One that is `detached` outlives the terminal.
 */
export async function run(command, args, options = {}) {
  const child = spawn(command, args, { cwd: root, stdio: 'inherit', ...options });
  const handOn = signal => child.kill(signal);
  const signals = ['SIGINT', 'SIGTERM', ...(options.detached ? [] : ['SIGHUP'])];
  for (const signal of signals) process.on(signal, handOn);
  try {
    const [status, signal] = await once(child, 'exit');
    return signal ? 1 : status;
  } finally {
    for (const name of signals) process.off(name, handOn);
  }
}

/** Ends a command with one sentence instead of a stack trace. */
export function giveUp(sentence) {
  console.error(sentence);
  process.exit(1);
}
