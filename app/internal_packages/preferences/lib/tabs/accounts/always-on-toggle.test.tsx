// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../../testing/render';
import { AlwaysOnToggle } from './always-on-toggle';

/** Stands in for the hosted service. */
const service = vi.hoisted(() => ({ answer: async (_request: object): Promise<unknown> => [] }));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../../src/intl')),
  QuenbyAPIRequest: { makeRequest: (request: object) => service.answer(request) },
}));

afterEach(removeRendered);

const box = () => document.querySelector('input');
async function show(mailboxes: unknown) {
  service.answer = async () => mailboxes;
  await act(async () => void render(<AlwaysOnToggle accountId="a/b" />));
}
async function press(answer: (request: object) => Promise<unknown>) {
  service.answer = vi.fn(answer);
  await act(async () => box()!.click());
  return service.answer;
}

it.each([
  ['a mailbox that is on', [{ accountId: 'a/b', alwaysOn: true }], true],
  ['one of which nothing is said', [{ accountId: 'a/b' }], false],
  ['one that the service does not know', [{ accountId: 'c', alwaysOn: true }], undefined],
])('for %s', async (_case, mailboxes, isOn) => {
  await show(mailboxes);
  expect(box()?.checked).toBe(isOn);
});

it('takes what the service answers, and goes back when it refuses', async () => {
  await show([{ accountId: 'a/b', alwaysOn: true }]);
  const asked = await press(async () => ({ alwaysOn: true }));
  const path = '/v1/accounts/a%2Fb/always-on';
  expect(asked).toHaveBeenCalledWith({
    ...{ server: 'identity', method: 'PUT', path, body: { enabled: false } },
  });
  expect(box()!.checked).toBe(true);

  await press(() => Promise.reject(Object.assign(new Error(), { statusCode: 503 })));
  expect([box()!.checked, box()!.disabled]).toEqual([true, false]);
  expect(document.querySelector('[role=alert]')!.textContent).toBe('HTTP 503');
});
