// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';

vi.mock('../../config/service-root', () => ({ rootURLForServer: () => 'https://id.example' }));
vi.mock('../../flux/stores/identity-store', () => ({ IdentityStore: {} }));
const { followLink } = await import('./frame-links');

it.each([
  [' https://example.org/a\n', 'https://example.org/a'],
  ['//example.org', 'https://example.org'],
  ['example.org', 'http://example.org'],
  [' file:///etc/passwd', undefined],
])('follows %j to %s', async (written, followed) => {
  const openLink = vi.fn();
  vi.stubGlobal('AppEnv', { windowEventHandler: { openLink } });
  const link = Object.assign(document.createElement('a'), { href: written });
  link.addEventListener('click', event => followLink(document.body, event));
  for (const detail of [1, 2]) link.dispatchEvent(new MouseEvent('click', { detail }));
  expect(openLink.mock.calls.map(([{ href }]) => href)).toEqual(followed ? [followed] : []);
});
