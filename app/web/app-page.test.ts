import { expect, it } from 'vitest';

/** The build is written in plain JavaScript. */
const buildStep = (name: string) => import(`../../scripts/site/${name}.mjs`);

it.each([
  ["'self'", "connect-src 'self';"],
  ['https://api.example.com', "connect-src 'self' https://api.example.com;"],
])('lets a page for the service %s ask nobody else', async (apiOrigin, expected) => {
  const { appHtml } = await buildStep('app-page');
  const page: string = appHtml({ script: '/app.js', buildId: 'b1', apiOrigin });
  expect(page).toContain(expected);
  expect(page).toContain('<script type="module" src="/app.js?v=b1"></script>');
  // The policy would refuse them.
  expect(page).not.toMatch(/<script>| on\w+="/);
});
