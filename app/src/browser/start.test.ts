import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, afterEach, expect, it } from 'vitest';
import { buildClient, startClient, type BuiltClient } from '../../../testing/client';
import { startDisplay, type TestDisplay } from '../../../testing/display';

let program: BuiltClient;
let display: TestDisplay;
let configDir: string;

beforeAll(async () => {
  [program, display] = await Promise.all([buildClient(), startDisplay()]);
});
afterAll(async () => {
  await Promise.all([program.remove(), display.stop()]);
});
beforeEach(async () => {
  configDir = await mkdtemp(join(tmpdir(), 'quenby-config-'));
});
afterEach(() => rm(configDir, { recursive: true, force: true, maxRetries: 3 }));

const start = () =>
  startClient({ program: program.path, configDir, env: { DISPLAY: display.name } });

it('opens account setup first, and the main window for whoever has an account', async () => {
  const first = await start();
  await first.window('onboarding');
  await first.stop();
  await writeFile(join(configDir, 'config.json'), '{"*": {"accounts": [{"id": "a"}]}}');
  const second = await start();
  await second.window('default');
  await second.stop();
}, 60_000);
