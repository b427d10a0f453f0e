import { mkdtemp, rm } from 'node:fs/promises';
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

it('opens a window', async () => {
  const client = await startClient({
    program: program.path,
    configDir,
    env: { DISPLAY: display.name },
  });
  const page = await client.window('default');
  expect(await page.textContent('body')).toContain('default');
  await client.stop();
});
