import { spawn } from 'node:child_process';
import { join } from 'node:path';

const { SystemRoot } = process.env;
/** Reads and writes the registry of Windows. */
export const registryTool = SystemRoot ? join(SystemRoot, 'System32', 'reg.exe') : 'reg.exe';

/** Windows would show an empty console for a moment. */
const UNSEEN = { windowsHide: true };

/** Runs a program to its end. Resolves with what it has printed; fails with any other status than 0. */
export function runToEnd(program: string, args: readonly string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { ...UNSEEN, stdio: ['ignore', 'pipe', 'ignore'] });
    let output = '';
    let failure: Error | undefined;
    child.stdout.setEncoding('utf8').on('data', text => (output += text));
    child.on('error', error => (failure = error));
    child.on('close', (code, signal) => {
      if (code !== 0) {
        failure ??= new Error(`Command failed: ${signal ?? code}`);
        return reject(Object.assign(failure, { code, output }));
      }
      resolve(output);
    });
  });
}

/** Starts a program that goes on when this one has ended. */
export function startDetached(program: string, args: readonly string[]): void {
  const log = (error: Error) =>
    console.error(
      `Failed to spawn detached process: ${program} ${args.join(' ')} ${error.message}`,
    );
  try {
    spawn(program, args, { ...UNSEEN, detached: true, stdio: 'ignore' })
      .on('error', log)
      .unref();
  } catch (error) {
    log(error as Error);
  }
}
