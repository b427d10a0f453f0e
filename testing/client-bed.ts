import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { CONFIG_WITH_ACCOUNT, buildClient, startClient, type Client } from './client';
import { startDisplay } from './display';
import { startSessionBus } from './session-bus';

/** The program with a screen of its own, and a folder for what belongs to the person. */
export interface ClientBed {
  readonly configDir: string;
  /** Of a session bus on which there is nobody else, and no keyring. */
  readonly busAddress: string;
  /** What the program is started with. */
  readonly options: Parameters<typeof startClient>[0];
  start(...args: string[]): Promise<Client>;
  /** Also ends the program that was started last. */
  remove(): Promise<void>;
}

/** For somebody who has an account. `settings`: more of theirs, as in the file, below "core". */
export async function makeClientBed(settings?: object): Promise<ClientBed> {
  const [program, display, bus, configDir] = await Promise.all([
    buildClient(),
    startDisplay(),
    startSessionBus({ keyring: false }),
    mkdtemp(join(tmpdir(), 'quenby-')),
  ]);
  const config = JSON.parse(CONFIG_WITH_ACCOUNT);
  Object.assign(config['*'].core, settings);
  await writeFile(join(configDir, 'config.json'), JSON.stringify(config));
  const options = { program: program.path, configDir, env: { DISPLAY: display.name, ...bus.env } };
  let client: Client | undefined;
  return {
    configDir,
    busAddress: bus.address,
    options,
    async start(...args) {
      client = await startClient({ ...options, args });
      return client;
    },
    async remove() {
      await client?.stop();
      await Promise.all([program.remove(), display.stop(), bus.stop()]);
      await rm(configDir, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
