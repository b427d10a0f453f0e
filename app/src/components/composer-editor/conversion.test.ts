// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
vi.stubGlobal('AppEnv', { themes: { getEmailTextColor: () => 'rgb(1, 2, 3)' } });
import { convertFromHTML, convertToHTML } from './conversion';

it.each([
  ['', '<br/>'],
  ['<p>a</p><p>b</p>', '<div>a</div><br/><div>b</div>'],
])('%j', (html, written) => {
  expect(convertToHTML(convertFromHTML(html))).toBe(written);
});
