/*
 * Runs the rule sync against a small local HTTP server and compares what ends up on the server, in
 * the rule store and in the marks in localStorage. A test fills `stored` first and then calls
 * `start`, which opens a bed with saved rules and marks, directs the sync to the server and sets
 * `bed` and `remote`. The server counts up a version with each list it accepts. Since requests run
 * in the background, most checks wait with `eventually`.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { eventually, removePagePrograms } from '../../../testing/page-in-process';
import { openRulesBed, type RulesBed } from '../../../testing/rules-bed';

const ADDRESS = 'ann@example.org';
const SYNCED = `quenby.rules.synced.${ADDRESS}`;
const AGREED = `quenby.rules.agreed.${ADDRESS}`;
const DIRTY = `quenby.rules.dirty.${ADDRESS}`;

/** The service's list of each address. */
let stored: Record<string, { rules: any[]; updatedAt: string }>;
let requests: string[];
/** Called while a request of this kind is under way. */
let meanwhile: Record<string, (() => void) | undefined>;
/**
 * Goes on counting across tests, so a test compares with `v${count}` and not with a fixed version.
 */
let count = 0;
const service = createServer(async (request, response) => {
  const { method, url, headers } = request;
  const address = decodeURIComponent(url!.split('/').pop()!);
  const answer = () => stored[address] ?? { rules: [], updatedAt: null };
  let result: object = answer();
  let isOutdated = false;
  if (method === 'PUT') {
    const { rules, since } = (await json(request)) as { rules: any[]; since: string | null };
    // A list is taken only if it was made from the stored version; null fits an address without a
    // list. With 'new' stored, a PUT since 'old' changes nothing and gets 409, after which the
    // client fetches and merges again.
    isOutdated = since !== (stored[address]?.updatedAt ?? null);
    if (!isOutdated) stored[address] = { rules, updatedAt: `v${++count}` };
    result = { updatedAt: answer().updatedAt };
  }
  if (address === ADDRESS) requests.push(method!);
  // Runs before the response is written, so the client is still waiting, though a PUT has already
  // been stored.
  meanwhile[method!]?.();
  const isKnown = headers.authorization === `Basic ${btoa('secret:')}`;
  response.writeHead(isKnown ? (isOutdated ? 409 : 200) : 401).end(JSON.stringify(result));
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
  // Without a token the sync sends no request at all.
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
  // The first pull finds no list but two local rules, so it pushes, which asks again before its
  // PUT. The renaming causes the second GET and PUT, after the push delay.
  expect(requests).toEqual(['GET', 'GET', 'PUT', 'GET', 'PUT']);
  await bed.close();

  // Account ids differ between computers; the rule must still arrive under 'ann'.
  stored[ADDRESS]!.rules[0].accountId = 'of the other computer';
  await start([]);
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(names()).toEqual(['First', 'Two']));
  expect(isMarked()).toBe(false);
});

// What was agreed on tells a deletion from an addition. In the third row 'Gone' is missing here
// but was agreed on, so it goes, while 'New' and 'Other' were not and stay. In the last row
// nothing is known, so 'Old' counts as added there.
it.each([
  // Agreed on, here, at the service, and on both.
  ['Old', ['New'], ['Old'], ['New']],
  ['Old', ['Old', 'New'], ['Old', 'Other'], ['Old', 'New', 'Other']],
  ['Old,Gone', ['Old', 'New'], ['Old', 'Gone', 'Other'], ['Old', 'New', 'Other']],
  // From before what was agreed on was kept.
  ['', ['New'], ['Old'], ['New', 'Old']],
])('with %j agreed on, it merges changes of the last time', async (agreed, here, there, merged) => {
  const rule = (name: string) => ({ id: name, name });
  stored[ADDRESS] = { rules: there.map(rule), updatedAt: 'new' };
  const known = agreed && { [AGREED]: JSON.stringify(agreed.split(',').map(rule)) };
  // The mark turns the pull into a push, and 'old' against 'new' makes that push merge. With equal
  // versions the list from here would simply replace the other.
  await start(here, { [DIRTY]: '1', [SYNCED]: 'old', ...(known || {}) });
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(isMarked()).toBe(false));
  expect([storedNames(), names()]).toEqual([merged, merged]);
});

it.each(['GET', 'PUT'])('keeps what changes during a %s, and sends it later', async method => {
  stored[ADDRESS] = { rules: [{ id: 'Old', name: 'Old' }], updatedAt: 'old' };
  // Unmarked, the client pulls: the change during the GET keeps it from adopting 'Old'. Marked, it
  // pushes 'New', and the mark outlasts that PUT because the rules no longer equal what was sent.
  await start(['New'], { [SYNCED]: 'old', ...(method === 'PUT' && { [DIRTY]: '1' }) });
  meanwhile[method] = () => {
    // Cleared first, so that the later requests of the same kind don't change the rule again.
    meanwhile = {};
    bed.Actions.updateMailRule('New', { name: 'Newer' });
  };
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(storedNames()).toEqual(['Newer']));
  await eventually(() => expect(isMarked()).toBe(false));
  expect(names()).toEqual(['Newer']);
});

it('knows what was deleted on another computer before new mail is sorted, and asks once for much mail', async () => {
  // An empty list with a version means that the rules were deleted. Without a version the client
  // would send its own.
  stored[ADDRESS] = { rules: [], updatedAt: 'new' };
  await start(['Forward'], { [SYNCED]: 'old' });
  for (const _message of [1, 2]) {
    await remote.followRemoteRules(['ann']);
    expect(names()).toEqual([]);
  }
  // The second call falls within ten seconds of the first, so it asks nothing.
  expect(requests).toEqual(['GET']);
});

const [FORMER, NOW] = ['ann-Letters', 'ann-Invoices'];
const ruleFor = (folder: string, name = 'Old') => ({
  id: 'Old',
  name,
  actions: [{ templateKey: 'changeFolder', value: folder }],
});

/** The sync engine tells so once. */
async function renameFolder() {
  const { DatabaseStore } = await import('../flux/stores/database-store');
  const { DatabaseChangeRecord } = await import('../flux/stores/database-change-record');
  const folder = new bed.Folder({ id: NOW, accountId: 'ann', path: 'Invoices' });
  const modelJSONs = [{ ...folder.toJSON(), was: FORMER }];
  DatabaseStore.trigger(
    DatabaseChangeRecord.fromDelta({ type: 'persist', modelClass: 'Folder', modelJSONs }),
  );
}

it.each([
  ['leaves a rule deleted', [], []],
  ['takes over another name of a rule', [ruleFor(FORMER, 'New')], [ruleFor(NOW, 'New')]],
])('%s whose folder has another name now', async (_deed, there, merged) => {
  stored[ADDRESS] = { rules: there, updatedAt: 'new' };
  const saved = { 'MailRules-V2': JSON.stringify([{ ...ruleFor(FORMER), accountId: 'ann' }]) };
  // `saved` is spread after the empty list in `start` and takes its place.
  await start([], { ...saved, [SYNCED]: 'old', [AGREED]: JSON.stringify([ruleFor(FORMER)]) });
  await renameFolder();
  const rules = () => bed.MailRulesStore.rulesForAccountId('ann');
  expect(rules()).toMatchObject([ruleFor(NOW)]);
  remote.refreshMailRulesFromServer();
  await eventually(() => expect(isMarked()).toBe(false));
  expect(stored[ADDRESS].rules).toMatchObject(merged);
  expect(rules()).toMatchObject(merged);
  expect(rules()).toHaveLength(merged.length);

  // The other computer has not heard of the name when it changes the rule once more.
  stored[ADDRESS] = { rules: there, updatedAt: 'newest' };
  remote.refreshMailRulesFromServer();
  // The version is noted just before the rules are adopted, with no await between, so both are
  // done by now.
  await eventually(() => expect(localStorage.getItem(SYNCED)).toBe('newest'));
  expect(rules()).toMatchObject(merged);
});

it('leaves the marks when the service refuses', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  await start(['New'], { [DIRTY]: '1' });
  // Only after `start`, which writes the valid token.
  localStorage.setItem('quenby.identity', '{"token":"outdated"}');
  remote.refreshMailRulesFromServer();
  await eventually(() =>
    expect(warn).toHaveBeenCalledWith(`[rules-sync] ${ADDRESS}: mailrules GET: HTTP 401`),
  );
  expect(isMarked()).toBe(true);
});
