import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { CONTENT_SECURITY_POLICY } from './content-security-policy';

it('stands in the window page as it stands in the header', () => {
  const page = readFileSync(new URL('../../static/index.html', import.meta.url), 'utf8');
  const [, policy] = /http-equiv="Content-Security-Policy"\s+content="([^"]+)"/.exec(page)!;
  expect(policy!.replace(/\s+/g, ' ').trim()).toBe(CONTENT_SECURITY_POLICY);
});
