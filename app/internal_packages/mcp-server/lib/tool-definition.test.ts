/*
 * Checks `defineTool` together with the access check and the audit log. `call` registers a tool
 * with a fake server, catches the callback and runs it as a session would. Storage comes from
 * jsdom, and the settings from a stub that returns the shared `settings` object. The second test
 * changes that object and nothing resets it, so the order of the tests matters.
 */
import { JSDOM } from 'jsdom';
import { beforeEach, expect, it, vi } from 'vitest';
import { z } from 'zod';
import { clearAuditLog, getAuditLog, onAuditLogChanged } from './audit-log';
import { ToolRefusal, defineTool } from './tool-definition';

vi.mock('quenby-exports', () => ({}));

const settings = { accessLevel: 'read-only' };
type Callback = (args: object) => Promise<{ content: [{ text: string }]; isError?: boolean }>;

/** Calls a tool that does this. */
async function call(run: () => Promise<unknown>, { category = 'read', query = 'x' } = {}) {
  let callback: Callback | undefined;
  const server = {
    // Takes the third argument, the callback. The schema is handed over but never applied, since
    // no real server stands in between.
    registerTool: (...[, , given]: [string, object, Callback]) => (callback = given),
  };
  const schema = { query: z.string() };
  defineTool(server as never, 'tool', 'Does it', schema, category as 'read', run);
  const { content, isError } = await callback!({ query });
  // The first item is JSON for results and errors alike. The warning that follows a result is left
  // out.
  return { answer: JSON.parse(content[0].text), isError };
}

/**
 * Made once, so that it outlives `vi.resetModules()` below. jsdom gives no `localStorage` to a
 * document without a proper address.
 */
const { localStorage } = new JSDOM('', { url: 'https://quenby.example' }).window;

beforeEach(() => {
  vi.stubGlobal('localStorage', localStorage);
  vi.stubGlobal('AppEnv', { config: { get: () => settings } });
  clearAuditLog();
});

it('answers every call, and notes how it ended', async () => {
  const long = 'x'.repeat(300);
  const fail = (error: Error) => () => Promise.reject(error);
  const run = vi.fn();
  expect(await call(async () => [1])).toEqual({ answer: [1], isError: undefined });
  expect(await call(fail(new ToolRefusal('not found')))).toEqual({
    answer: { error: 'not found' },
    isError: true,
  });
  expect((await call(fail(new Error(long)), { query: long })).answer).toEqual({ error: long });
  // The refusal names the level that is needed, then the one that is set. It comes before the
  // handler, so `run` is never called.
  expect((await call(run, { category: 'write' })).answer.error).toMatch(
    /'read-write'.*'read-only'/,
  );
  expect(run).not.toHaveBeenCalled();
  // Long texts are cut: `error: ` and 93 letters make 100 characters, `{"query":"` and 190 letters
  // make 200. Refusals are noted as a bare `error`, without their words.
  expect(getAuditLog().map(({ resultSummary, params }) => [resultSummary, params])).toEqual([
    ['ok', '{"query":"x"}'],
    ['error', '{"query":"x"}'],
    [`error: ${'x'.repeat(93)}`, `{"query":"${'x'.repeat(190)}`],
    ['error', '{"query":"x"}'],
  ]);
});

it('keeps the last 50 calls until somebody clears them', async () => {
  settings.accessLevel = 'read-write';
  await call(async () => 1, { category: 'write', query: 'sent' });
  // These are 51 reads, 0 to 50. The one with 0 is dropped, and the 50 left make 51 entries with
  // the write before them.
  for (let count = 0; count <= 50; count++) await call(async () => 1, { query: String(count) });
  expect(getAuditLog()).toHaveLength(51);
  // No number of harmless calls hides the others, and no restart.
  expect(getAuditLog().slice(0, 2)).toMatchObject([
    { params: '{"query":"sent"}' },
    { params: '{"query":"1"}' },
  ]);
  // Importing the log afresh stands for a restart: only the write is read back from storage.
  vi.resetModules();
  expect((await import('./audit-log')).getAuditLog()).toEqual(getAuditLog().slice(0, 1));
  const listener = vi.fn();
  const stop = onAuditLogChanged(listener);
  clearAuditLog();
  stop();
  clearAuditLog();
  // The second clearing came after `stop`, so only the first was heard.
  expect(listener).toHaveBeenCalledOnce();
  expect(getAuditLog()).toEqual([]);
});
