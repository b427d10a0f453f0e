import { beforeEach, expect, it, vi } from 'vitest';
import { setValueForKeyPath, type JSONObject } from '../../config/key-paths';
import { McpTokenKeeper } from './token-keeper';

const TOKEN = 'a8440b2c-11b5-423d-a2c8-751953e1ed03';
const OTHER = '00000000-11b5-423d-a2c8-751953e1ed03';

let settings: JSONObject;
let isThere: boolean;

const keyring = {
  isAvailable: async () => isThere,
  encrypt: async (text: string) => Buffer.from(text).reverse(),
  decrypt: async (bytes: Uint8Array) => Buffer.from(bytes).reverse().toString(),
};
const config = {
  get settings() {
    return settings;
  },
  setRawValue: (key: string, value: unknown) => setValueForKeyPath(settings, key, value),
};
/** As after another start of the program. */
const keeper = () => new McpTokenKeeper(config, keyring);

beforeEach(() => {
  settings = {};
  isThere = true;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

it('keeps the token from one start to the next, and never in clear', async () => {
  const first = await keeper().read();
  expect(first).toEqual({ token: expect.stringMatching(/^[\da-f-]{36}$/), isKept: true });
  expect(await keeper().read()).toEqual(first);
  expect(JSON.stringify(settings)).not.toContain(first.token);
  await keeper().replace(OTHER);
  expect(await keeper().read()).toEqual({ token: OTHER, isKept: true });
});

it.each([true, false])('takes a token in clear out of the settings (keyring: %s)', async there => {
  isThere = there;
  settings = { core: { mcp: { token: TOKEN } } };
  expect(await keeper().read()).toEqual({ token: TOKEN, isKept: there });
  expect(JSON.stringify(settings)).not.toContain(TOKEN);
});

it('makes do with another token while there is no keyring', async () => {
  const { token } = await keeper().read();
  isThere = false;
  const meanwhile = await keeper().read();
  expect(meanwhile).toEqual({ token: expect.not.stringMatching(token), isKept: false });
  isThere = true;
  expect((await keeper().read()).token).toBe(token);
});
