import { expect, it } from 'vitest';
import { bringsOtherMail } from './brings-other-mail';

it.each([
  ['FW: Invoice', true],
  ['WG: Rechnung', true],
  ['转发：发票', true],
  ['Re: FW: Invoice', false],
  ['Trip', false],
])('%j brings another message: %s', (subject, isForward) => {
  expect(bringsOtherMail({ subject, isForwarded: () => false })).toBe(isForward);
});
