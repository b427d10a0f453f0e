import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as Tested from './pass-on-events';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/src/components/evented-frame/pass-on-events.ts', {
    html: '<!doctype html><iframe srcdoc="<a href=#>Unsubscribe</a>"></iframe>',
  });
});
afterAll(() => opened?.close());

it('follows no link with a press that the window has dropped', async () => {
  const { page } = opened;
  await page.evaluate(() => {
    const frame = document.querySelector('iframe')!;
    tested.passOnEvents(frame, new AbortController().signal);
    frame.contentDocument!.addEventListener('click', () => (document.title += 'followed'));
    window.addEventListener('mousedown', event => event.preventDefault(), { once: true });
  });
  const link = page.frameLocator('iframe').getByText('Unsubscribe');
  await link.click();
  expect(await page.title()).toBe('');
  await link.click();
  expect(await page.title()).toBe('followed');
});
