// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { takeOverStorage } from './person-storage';

const isLeft = Promise.resolve();
const rules = () => localStorage.getItem('MailRules-V2');
beforeEach(() => localStorage.clear());

it('gives each person their own mail rules, and keeps those of the others', async () => {
  localStorage.setItem('MailRules-V2', 'from before');
  localStorage.setItem('quenby.theme', 'light');
  await takeOverStorage('ann@example.org', isLeft);
  expect(rules()).toBe('from before');
  await takeOverStorage('ben@example.org', isLeft);
  expect(rules()).toBeNull();
  localStorage.setItem('MailRules-V2', 'of Ben');
  await takeOverStorage('ann@example.org', isLeft);
  expect(rules()).toBe('from before');
  await takeOverStorage('ben@example.org', isLeft);
  expect([rules(), localStorage.getItem('quenby.theme')]).toEqual(['of Ben', 'light']);
});

it('gives nobody what an earlier version has left of somebody else', async () => {
  localStorage.setItem('quenby.config.ann@example.org', '{}');
  localStorage.setItem('MailRules-V2', 'of Ann');
  await takeOverStorage('ben@example.org', isLeft);
  expect(rules()).toBeNull();
  await takeOverStorage('ann@example.org', isLeft);
  expect(rules()).toBe('of Ann');
});

it('loses and mixes nothing, wherever the page is cut off', async () => {
  const { setItem, removeItem } = Storage.prototype;
  for (let steps = 0, isCutOff = true; isCutOff; steps++) {
    localStorage.clear();
    await takeOverStorage('ann@example.org', isLeft);
    for (const key of ['MailRules-V2', 'MailRules-V2-since']) localStorage.setItem(key, 'of Ann');
    await takeOverStorage('ben@example.org', isLeft);
    localStorage.setItem('MailRules-V2', 'of Ben');

    let left = steps;
    const step = <Args extends unknown[]>(change: (...args: Args) => void) =>
      function (this: Storage, ...args: Args) {
        if (left-- > 0) change.apply(this, args);
      };
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(step(setItem));
    vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(step(removeItem));
    await takeOverStorage('ann@example.org', isLeft);
    vi.restoreAllMocks();
    isCutOff = left < 0;

    for (const [person, own, since] of [
      ['ben@example.org', 'of Ben', null],
      ['ann@example.org', 'of Ann', 'of Ann'],
      ['ben@example.org', 'of Ben', null],
    ] as const) {
      await takeOverStorage(person, isLeft);
      expect([steps, rules(), localStorage.getItem('MailRules-V2-since')]).toEqual([
        steps,
        own,
        since,
      ]);
    }
  }
});
