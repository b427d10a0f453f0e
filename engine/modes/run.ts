/*
 * Looks up a mode by name, loads and awaits it, and prints one final object: the mode's result
 * with exit code 0, or an error object with exit code 1. A failed import or an unknown name takes
 * the same error path.
 */
import { errorKeyOf } from '../error-keys';
import { writeFinalObject } from '../line-protocol';
import { describeError } from '../log';
import { ServiceError } from './service-error';

export interface RunOptions {
  readonly configDir: string;
  readonly verbose: boolean;
}

/** Each mode resolves to its result, the object that ends the run. */
const modes: Readonly<Partial<Record<string, () => Promise<Mode>>>> = {
  sync: async () => (await import('./sync')).sync,
  test: async () => (await import('./test')).test,
  reset: async () => (await import('./reset')).reset,
  migrate: async () => (await import('./migrate')).migrate,
};

export type Mode = (options: RunOptions) => Promise<object>;

export async function run(name: string, options: RunOptions): Promise<void> {
  // Whatever is written there would take the place of the error that ends the run.
  process.removeAllListeners('warning');
  process.on('warning', () => undefined);
  try {
    const load = modes[name];
    if (!load) throw new Error(`There is no mode ${name}`);
    const mode = await load();
    writeFinalObject(await mode(options));
    process.exitCode = 0;
  } catch (error) {
    writeFinalObject(finalErrorOf(error));
    process.exitCode = 1;
  }
  // Open sockets, timers or a listener on stdin could otherwise keep the process alive after the
  // final object.
  process.exit();
}

function finalErrorOf(error: unknown): object {
  // An error that names no server is keyed as an IMAP one, but printed without error_service and
  // log.
  if (!(error instanceof ServiceError)) return { error: errorKeyOf(error, 'imap') };
  const { service, cause } = error;
  return { error: errorKeyOf(cause, service), error_service: service, log: describeError(cause) };
}
