// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type * as Links from './links';

let links: typeof Links;
const asked = vi.fn(async (..._request: unknown[]) => {});

beforeAll(async () => {
  const host = { boot: { platform: 'linux' }, invoke: asked, send: asked, on: () => () => {} };
  Object.assign(window, { quenbyHost: host });
  links = await import('./links');
});
beforeEach(() => void asked.mockClear());

const outside = (link: string) => [['shell:open-external', link, { activate: true }]];
const inside = (link: string) => [['application:open-url', link]];

it.each([
  ['kestova.example/docs', outside('http://kestova.example/docs')],
  [' //example.com/a\n', outside('https://example.com/a')],
  ['example.com:8080/a', outside('http://example.com:8080/a')],
  ['ann@example.com', inside('mailto:ann@example.com')],
  ['https://example.com/?a=b%26c', outside('https://example.com/?a=b%26c')],
  ['tel:+4930123', outside('tel:+4930123')],
  [
    'mailto:ann@example.com?subject=50% of%20all&body=a%26b',
    inside('mailto:ann@example.com?subject=50%25%20of%20all&body=a%26b'),
  ],
  ['quenby://thread?subject=Lunch', inside('quenby://thread?subject=Lunch')],
  ['ftp://example.com', []],
  ['javascript:alert(1)', []],
  // Only we ourselves may lead there, never a message.
  ['quenby://open-preferences', []],
  ['quenby://notification-3/archive', []],
])('opens the stranger’s link %s as %j', (href, requests) => {
  links.openLink({ href });
  expect(asked.mock.calls).toEqual(requests);
});

it('opens the links of the interface itself, but not those that act by themselves', () => {
  document.body.innerHTML = `
    <a href="quenby://open-preferences"><b>Preferences</b></a>
    <div class="no-open-link-events"><a href="https://example.com">Folded</a></div>`;
  const [preferences, folded] = document.querySelectorAll('b, div a');
  links.openLink({ target: preferences });
  links.openLink({ target: folded });
  expect(asked.mock.calls).toEqual(inside('quenby://open-preferences'));
});

it('tells the person once that links cannot be opened', async () => {
  const showErrorDialog = vi.fn();
  vi.stubGlobal('AppEnv', { showErrorDialog });
  vi.spyOn(console, 'error').mockReturnValue();
  asked.mockRejectedValue(new Error('there is no browser'));
  links.openLink({ href: 'https://example.com' });
  links.openLink({ href: 'https://example.com' });
  await vi.waitFor(() => expect(console.error).toHaveBeenCalled());
  expect(showErrorDialog).toHaveBeenCalledOnce();
});
