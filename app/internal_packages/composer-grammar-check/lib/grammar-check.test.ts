import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';

const service = vi.hoisted(() => ({ root: '' }));
vi.mock('../../../src/config/service-addresses', async original => ({
  ...(await original<object>()),
  IDENTITY_ROOTS: {
    get production() {
      return service.root;
    },
  },
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/errors')),
  ...(await import('../../../src/flux/quenby-api-request')),
}));

const ENABLED = 'core.composing.grammarCheck';
const DISABLED = 'core.composing.grammarCheckDisabledRules';

interface Asked {
  readonly messageId: string;
  readonly text: string;
  readonly language: string;
}

/** Speaks like the service. It finds every "teh" a slip, and every "he go" wrong. */
const asked: Asked[] = [];
const held: (() => void)[] = [];
let isHolding = false;
let status = 200;
const server = createServer(async (request, response) => {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  expect([request.method, request.url]).toEqual(['POST', '/api/grammar/check']);
  const question: Asked = JSON.parse(String(Buffer.concat(chunks)));
  asked.push(question);
  if (isHolding) await new Promise<void>(resolve => held.push(resolve));
  answer(response, question.text);
});

function answer(response: ServerResponse, text: string) {
  const match = (found: string, id: string, category: string) => {
    const offset = text.indexOf(found);
    if (offset === -1) return [];
    const rule = { id, description: id, issueType: 'x', category: { id: category, name: 'X' } };
    const context = { text, offset, length: found.length };
    const replacements = [{ value: 'he goes' }];
    return [
      { offset, length: found.length, message: 'No', replacements, rule, context, sentence: text },
    ];
  };
  const matches = [...match('teh', 'SPELL', 'TYPOS'), ...match('he go', 'VERB', 'GRAMMAR')];
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify(status === 200 ? { matches } : { error: 'no' }));
}

let page: PageInProcess;
let store: typeof import('./grammar-check-store').GrammarCheckStore;

beforeAll(async () => {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  service.root = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  server.close();
  await removePagePrograms();
});

beforeEach(async () => {
  vi.resetModules();
  asked.length = held.length = 0;
  status = 200;
  isHolding = false;
  page = await PageInProcess.open({
    settings: { [ENABLED]: true, [DISABLED]: ' OLD , ,OTHER' },
  });
  ({ GrammarCheckStore: store } = await import('./grammar-check-store'));
  store.activate();
});
afterEach(async () => {
  store.deactivate();
  await page.close();
});

const texts = () => asked.map(({ text }) => text);
const found = () =>
  [...store.allErrorsForDraft('d')].map(([key, { errors }]) => [key, errors.length]);

it('asks about each changed block once, and keeps what is wrong beside its spelling', async () => {
  store.markDirty('d', 'a', 'first');
  store.markDirty('d', 'b', ' ');
  store.markDirty('d', 'a', 'teh time he go');
  expect(await store.checkDirtyBlocks('d')).toBe(true);
  expect(asked).toEqual([{ messageId: 'd', text: 'teh time he go', language: 'auto' }]);
  expect(store.allErrorsForDraft('d').get('a')).toMatchObject({
    text: 'teh time he go',
    errors: [{ offset: 9, length: 5, ruleId: 'VERB', shortMessage: '', replacements: ['he goes'] }],
  });
  expect([found(), store.errorCount('d'), store.errorCount('x')]).toEqual([[['a', 1]], 1, 0]);
  expect(await store.checkDirtyBlocks('d')).toBe(false);

  // In another window.
  page.config.set(DISABLED, 'OLD,OTHER,NEW');
  store.dismissRule('VERB');
  store.dismissRule('VERB');
  expect([store.errorCount('d'), page.config.get(DISABLED)]).toEqual([0, 'OLD,OTHER,NEW,VERB']);
  store.markDirty('d', 'c', 'he go');
  await store.checkDirtyBlocks('d');
  expect(store.errorCount('d')).toBe(0);
});

it('lets no text out while it is switched off', async () => {
  store.markDirty('d', 'a', 'he go');
  await store.checkDirtyBlocks('d');
  store.markDirty('d', 'b', 'secret');
  page.config.set(ENABLED, false);
  store.markDirty('d', 'c', 'secret');
  expect(await store.checkDirtyBlocks('d')).toBe(false);
  page.config.set(ENABLED, true);
  expect(await store.checkDirtyBlocks('d')).toBe(false);
  expect([texts(), found()]).toEqual([['he go'], []]);
});

it('keeps no answer about a text that has changed since', async () => {
  isHolding = true;
  for (const key of ['a', 'b', 'c']) store.markDirty('d', key, `he go ${key}`);
  const first = store.checkDirtyBlocks('d');
  await eventually(() => expect(held).toHaveLength(1));
  expect(store.isChecking('d')).toBe(true);
  store.markDirty('d', 'a', 'fine');
  store.clearBlock('d', 'b');
  const second = store.checkDirtyBlocks('d');
  await eventually(() => expect(held).toHaveLength(2));
  held[1]!();
  // What the first pass has left undone.
  await eventually(() => expect(held).toHaveLength(3));
  held[2]!();
  expect(await second).toBe(true);
  held[0]!();
  expect(await first).toBe(false);
  expect(texts()).toEqual(['he go a', 'fine', 'he go c']);
  expect(found()).toEqual([
    ['a', 0],
    ['c', 1],
  ]);

  store.markDirty('d', 'a', 'he go');
  const last = store.checkDirtyBlocks('d');
  await eventually(() => expect(held).toHaveLength(4));
  store.clearDraft('d');
  held[3]!();
  expect([await last, found(), store.isChecking()]).toEqual([false, [], false]);
});

it.each([
  [501, true, 1],
  [404, true, 1],
  [429, false, 3],
  [502, false, 3],
])('after the answer %i it is unavailable: %s', async (answered, isUnavailable, requests) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  status = answered;
  store.markDirty('d', 'a', 'one');
  store.markDirty('d', 'b', 'two');
  expect(await store.checkDirtyBlocks('d')).toBe(true);
  status = 200;
  store.markDirty('d', 'a', 'he go');
  await store.checkDirtyBlocks('d');
  expect([store.isUnavailable(), asked.length]).toEqual([isUnavailable, requests]);
  expect([store.errorCount('d'), warn.mock.calls.length]).toEqual(isUnavailable ? [0, 0] : [1, 2]);
  warn.mockRestore();
});
