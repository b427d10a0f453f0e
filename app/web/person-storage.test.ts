// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { takeOverStorage } from './person-storage';

it('gives each person their own mail rules, and keeps those of the others', async () => {
  localStorage.setItem('MailRules-V2', 'from before');
  localStorage.setItem('quenby.theme', 'light');
  const isLeft = Promise.resolve();
  const rules = () => localStorage.getItem('MailRules-V2');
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
