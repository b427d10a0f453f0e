import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { startDisplay } from '../testing/display';
import { startTestHost } from '../testing/test-host';
import { findChromium } from './chromium';

interface NetworkLog {
  readonly constants: { readonly logEventTypes: Readonly<Record<string, number>> };
  readonly events: readonly {
    readonly type: number;
    readonly params?: { readonly host?: string };
  }[];
}

/** The last of its questions once came after eight seconds. */
const TIME_TO_ASK_MS = 12_000;

it('looks up no server by itself', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-log-'));
  const [program, log] = ['chromium', 'log.json'].map(name => join(folder, name));
  await writeFile(program!, `#!/bin/sh\nexec '${findChromium()}' "$@" --log-net-log='${log}'\n`);
  await chmod(program!, 0o755);
  vi.stubEnv('QUENBY_CHROMIUM', program);

  const display = await startDisplay();
  const { open, stop } = await startTestHost(display.name);
  await open();
  await new Promise(resolve => setTimeout(resolve, TIME_TO_ASK_MS));
  await stop();
  await display.stop();

  const { constants, events }: NetworkLog = JSON.parse(await readFile(log!, 'utf8'));
  const lookup = constants.logEventTypes['HOST_RESOLVER_MANAGER_JOB'];
  expect(lookup).toBeTypeOf('number');
  expect(events.length).toBeGreaterThan(0);
  const hosts = events.filter(({ type }) => type === lookup).map(({ params }) => params?.host);
  expect(hosts).toEqual([]);
  await rm(folder, { recursive: true });
}, 60_000);
