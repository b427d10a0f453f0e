import { expect, it, vi } from 'vitest';
import { TRACKING_HOSTS } from '../../../src/config/service-addresses';
import { removeTrackingPixels } from './tracking-pixels';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/regexp-utils')),
  ...(await import('../../../src/tracking-hosts')),
}));

const { production, staging } = TRACKING_HOSTS;
const record = (accountId: string) =>
  Buffer.from(JSON.stringify({ accountId, to: 'ü?>~' })).toString('base64url');

it.each([
  ['https://t.yesware.com/t/1', { mine: true, others: false }],
  ['https://example.org/photo.png', { mine: false, others: false }],
  // Read receipts of the account, also in what others quote of it.
  [`https://${production}/open/AB1/1`, { mine: true, others: true }],
  [`https://${production}/open/AB2/1`, { mine: false, others: false }],
  ['https://anywhere.example/?me=ab1&amp;to=2', { mine: true, others: true }],
  [`https://${staging}/o/${record('ab1')}.png`, { mine: true, others: true }],
  [`https://${staging}/o/${record('ab2')}.png`, { mine: false, others: false }],
  [`https://${production}.evil.example/o/${record('ab1')}.png`, { mine: false, others: false }],
  [`https://${production}/o/no-record.png`, { mine: false, others: false }],
])('takes out %s: %o', (src, isRemoved) => {
  const picture = `<img width="1" src="${src}">`;
  const after = (isFromMe: boolean) => {
    const message = { body: `Hi ${picture} there`, accountId: 'ab1', isFromMe: () => isFromMe };
    removeTrackingPixels(message);
    return message.body;
  };
  expect([after(true), after(false)]).toEqual(
    [isRemoved.mine, isRemoved.others].map(gone => (gone ? 'Hi  there' : `Hi ${picture} there`)),
  );
});
