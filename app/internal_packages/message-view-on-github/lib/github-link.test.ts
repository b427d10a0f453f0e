/*
 * Runs githubLinkIn over short pieces of markup, each paired with the address or null that must
 * come back, then over very long ones against the clock.
 */
import { expect, it } from 'vitest';
import { githubLinkIn } from './github-link';

/**
 * The address is expected back just as the markup has it, with &amp; left undecoded.
 */
const ISSUE = 'https://github.com/a/b/issues/1?x=1&amp;y=2';
const link = (address: string, text = 'view it on GitHub') => `<a href="${address}">${text}</a>`;

it.each([
  [`<p>Reply, ${link(ISSUE)}, or ${link('https://github.com/off', 'unsubscribe')}.</p>`, ISSUE],
  [`<A class='x' HREF='${ISSUE}'>VIEW <b>it</b> on GitHub</A>`, ISSUE],
  [`${link('https://example.org', 'Ann')} wrote, ${link(ISSUE)}`, ISSUE],
  [link(ISSUE, 'view it'), null],
  [`<a href="${ISSUE}">\nview it on GitHub</a>`, null],
  [link('https://github.com.example.org/'), null],
  [link('https://example.org/@github.com'), null],
  [link('javascript://github.com/%0aalert(1)'), null],
  ['', null],
])('finds in %j the link %j', (html, expected) => {
  expect(githubLinkIn(html)).toBe(expected);
});

it.each([['<a href="'], ['<a href="https://github.com/">'], ['view it on github ']])(
  'reads many %j in a moment',
  text => {
    // The link in front is on GitHub, so the words are searched for through all 50,000 repeats, in
    // vain.
    const start = performance.now();
    githubLinkIn(`<a href="https://github.com/">${text.repeat(50_000)}`);
    expect(performance.now() - start).toBeLessThan(1000);
  },
);
