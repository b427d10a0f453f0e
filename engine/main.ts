/**
 * Drovan, the sync engine: `drovan --mode sync|test|reset|migrate [--verbose] [--info <address>]`,
 * with the configuration directory in CONFIG_DIR_PATH.
 */
import { writeSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { stopRequest } from './modes/stop-request';

const { values } = parseArgs({
  strict: false,
  options: { mode: { type: 'string' }, verbose: { type: 'boolean' }, info: { type: 'string' } },
});

// Whatever this process writes belongs to the person alone.
process.umask(0o077);

// The client hands over the account when it has read something, so this comes before anything large
// is loaded.
if (values.mode !== 'migrate') writeSync(1, 'Waiting for account\n');
// And from then on it may hand over tasks, which a stop must not drop.
if (values.mode === 'sync') stopRequest.expect();

const { run } = await import('./modes/run');
await run(String(values.mode), {
  configDir: process.env['CONFIG_DIR_PATH'] ?? '.',
  verbose: values.verbose === true,
});
