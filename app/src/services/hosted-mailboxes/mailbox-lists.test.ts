/*
 * Checks when fetchServerMailboxes falls back from the refreshed list to the stored one, and when
 * it must fail instead, with a fake request function that records each path.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { fetchServerMailboxes } from './mailbox-lists';

/**
 * Hoisted because vi.mock is lifted above the imports, and its factory uses this.
 */
const service = vi.hoisted(() => ({ refresh: {} as unknown, asked: [] as string[] }));
const stored = [{ accountId: 'a', emailAddress: 'ann@example.org' }];

vi.mock('../../flux/quenby-api-request', () => ({
  async makeRequest({ path }: { path: string }) {
    service.asked.push(path);
    if (path === '/v1/accounts') return stored;
    if (service.refresh instanceof Error) throw service.refresh;
    return service.refresh;
  },
}));
beforeEach(() => {
  service.asked = [];
});

/**
 * The status code alone decides: 405 leads to the stored list, 500 is thrown on.
 */
const failure = (statusCode: number) => Object.assign(new Error('Refused'), { statusCode });

it('asks for the stored list only where none can be read afresh', async () => {
  service.refresh = failure(405);
  expect(await fetchServerMailboxes()).toEqual(stored);
  expect(service.asked).toEqual(['/v1/accounts/refresh', '/v1/accounts']);
});

it.each([
  ['a failure', failure(500), 'Refused'],
  ['an answer that lists nothing', { error: 'Busy' }, 'no list'],
])('never takes %s for a person without mailboxes', async (_case, answer, message) => {
  service.refresh = answer;
  await expect(fetchServerMailboxes()).rejects.toThrow(message);
  // One request means that the stored list was not asked for either.
  expect(service.asked).toHaveLength(1);
});
