import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { eventually, removePagePrograms } from '../../../testing/page-in-process';
import { openRulesBed, type RulesBed } from '../../../testing/rules-bed';

const ADDRESS = 'ann@example.org';
const SYNCED = `quenby.rules.synced.${ADDRESS}`;
const DIRTY = `quenby.rules.dirty.${ADDRESS}`;

/** The service's list of each address. */
let stored: Record<string, { rules: any[]; updatedAt: string }>;
let requests: string[];
/** Called while a request of this kind is under way. */
let meanwhile: Record<string, (() => void) | undefined>;
let count = 0;
const service = createServer(async (request, response) => {
  const { method, url, headers } = request;
  const address = decodeURIComponent(url!.split('/').pop()!);
  const answer = () => stored[address] ?? { rules: [], updatedAt: null };
  let result: object = answer();
  if (method === 'PUT') {
    const { rules } = (await json(request)) as { rules: any[] };
    stored[address] = { rules, updatedAt: `v${++count}` };
    result = { updatedAt: answer().updatedAt };
  }
  if (address === ADDRESS) requests.push(method!);
  meanwhile[method!]?.();
  const isKnown = headers.authorization === `Basic ${btoa('secret:')}`;
  response.writeHead(isKnown ? 200 : 401).end(JSON.stringify(result));
});

let bed: RulesBed;
let remote: typeof import('./remote-rules');

beforeAll(() => new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve)));
beforeEach(() => {
  stored = {};
  requests = [];
  meanwhile = {};
  vi.spyOn(console, 'info').mockReturnValue();
});
afterEach(() => bed.close());
afterAll(async () => {
  service.close();
  await removePagePrograms();
});

/** A computer on which the person is signed in. */
async function start(ruleNames: string[], markers: Record<string, string> = {}) {
  const rules = ruleNames.map(name => ({ id: name, name, accountId: 'ann' }));
  bed = await openRulesBed({ saved: { 'MailRules-V2': JSON.stringify(rules), ...markers } });
  const { IDENTITY_ROOTS } = await import('../config/service-addresses');
  const { port } = service.address() as AddressInfo;
  Object.assign(IDENTITY_ROOTS, { production: `http://127.0.0.1:${port}` });
  localStorage.setItem('quenby.identity', '{"token":"secret"}');
  remote = await import('./remote-rules');
  remote.startMailRulesRemoteSync();
}
const names = () => bed.MailRulesStore.rulesForAccountId('ann').map(({ name }) => name);
const storedNames = () => stored[ADDRESS]?.rules.map(({ name }) => name);
const isMarked = () => localStorage.getItem(DIRTY) !== null;

it('takes the rules to the service, and from there to the next computer', async () => {
  await start(['One', 'Two']);
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(localStorage.getItem(SYNCED)).toBe(`v${count}`));
  expect(storedNames()).toEqual(['One', 'Two']);
  bed.Actions.updateMailRule('One', { name: 'First' });
  expect(isMarked()).toBe(true);
  await eventually(() => expect(isMarked()).toBe(false));
  expect(requests).toEqual(['GET', 'PUT', 'PUT']);
  await bed.close();

  stored[ADDRESS]!.rules[0].accountId = 'of the other computer';
  await start([]);
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(names()).toEqual(['First', 'Two']));
  expect(isMarked()).toBe(false);
});

it('sends changes of the last time instead of asking', async () => {
  stored[ADDRESS] = { rules: [{ name: 'Old' }], updatedAt: 'old' };
  await start(['New'], { [DIRTY]: '1' });
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(isMarked()).toBe(false));
  expect([requests, storedNames(), names()]).toEqual([['PUT'], ['New'], ['New']]);
});

it.each(['GET', 'PUT'])('keeps what changes during a %s, and sends it later', async method => {
  stored[ADDRESS] = { rules: [{ name: 'Old' }], updatedAt: 'old' };
  await start(['New'], method === 'PUT' ? { [DIRTY]: '1' } : {});
  meanwhile[method] = () => {
    meanwhile = {};
    bed.Actions.updateMailRule('New', { name: 'Newer' });
  };
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(storedNames()).toEqual(['Newer']));
  await eventually(() => expect(isMarked()).toBe(false));
  expect(names()).toEqual(['Newer']);
});

it('leaves the marks when the service refuses', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  await start(['New'], { [DIRTY]: '1' });
  localStorage.setItem('quenby.identity', '{"token":"outdated"}');
  remote.refreshMailRulesFromServer();
  await eventually(() =>
    expect(warn).toHaveBeenCalledWith(`[rules-sync] ${ADDRESS}: mailrules PUT: HTTP 401`),
  );
  expect(isMarked()).toBe(true);
});
