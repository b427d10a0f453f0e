// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { widthAndHeightForPhotoURL } from './photo-size';
import { drawnSizes } from './picture-scaling';
import { RenderSignatureData } from './render-signature-data';
import { ResolveSignatureData } from './resolve-signature-data';

// The code under test takes only service addresses from `quenby-exports`, so that one module can
// stand for all of it.
vi.mock('quenby-exports', () => import('../../../src/config/service-addresses'));
vi.mock(
  'quenby-component-kit',
  () => import('../../../src/components/composer-editor/html/markup'),
);

// Each row holds a field, what is typed and what it becomes. Bare names are completed, while
// values that already have a scheme or name the site keep their form.
it.each([
  ['websiteURL', 'lind.example', 'http://lind.example'],
  ['websiteURL', 'https://lind.example', 'https://lind.example'],
  ['linkedinURL', 'nora', 'https://www.linkedin.com/in/nora'],
  ['linkedinURL', 'de.linkedin.com/in/nora', 'de.linkedin.com/in/nora'],
  ['mediumURL', 'nora', 'https://medium.com/@nora'],
  ['mediumURL', '@nora', 'https://medium.com/@nora'],
  ['twitterHandle', 'https://twitter.com/@nora', 'nora'],
  ['photoURL', 'custom', ''],
] as const)('completes the %s %j', (key, typed, complete) => {
  // Compares the whole object, so a value in some other field would fail the test too.
  expect(ResolveSignatureData({ [key]: typed })).toEqual({ [key]: complete });
});

it('asks for the picture of an address however it is written', () => {
  const photoOf = (email: string) => ResolveSignatureData({ email, photoURL: 'gravatar' }).photoURL;
  expect(photoOf(' Nora@Example.com')).toBe(photoOf('nora@example.com'));
  // A SHA-256 digest has 32 bytes, hence 64 hexadecimal digits.
  expect(photoOf('nora@example.com')).toMatch(/\/avatar\/[\da-f]{64}\/\?s=160&msw=160&msh=160$/);
});

// In a box of 200 by 60, a picture of 500 by 250 is limited by its height: the scale is the least
// of 1, 0.4 and 0.24, which gives 120 by 60. A picture of 20 by 10 fits already and is not
// enlarged, and without both numbers there is no size.
it.each([
  ['https://x.example/a.png?t=1&msw=500&msh=250', { maxWidth: 200, maxHeight: 60 }, [120, 60]],
  ['https://x.example/a.png?t=1&msw=500&msh=250', { maxWidth: 60, maxHeight: 60 }, [60, 30]],
  ['https://x.example/a.png?t=1&msw=20&msh=10', { maxWidth: 60, maxHeight: 60 }, [20, 10]],
  ['https://x.example/a.png?msh=250', { maxWidth: 60, maxHeight: 60 }, undefined],
  ['', { maxWidth: 60, maxHeight: 60 }, undefined],
])('shows %j in %j as %j', (address, box, size) => {
  const shown = widthAndHeightForPhotoURL(address, box);
  expect(shown && [shown.width, shown.height]).toEqual(size);
});

// 1000 by 500 has to shrink to a quarter. One step of 0.25 or two of 0.5 would go below 0.6, so it
// takes three of about 0.63. Each size is rounded down and the next starts from it, so the last
// width is 249 and not 250.
it.each([
  [1000, 500, [629, 314], [396, 197], [249, 124]],
  [300, 300, [250, 250]],
  [100, 80, [100, 80]],
])('draws a picture of %i by %i smaller and smaller', (width, height, ...sizes) => {
  // `Object.values` gives the width first because `drawnSizes` writes it first.
  expect(drawnSizes({ width, height }).map(Object.values)).toEqual(sizes);
});

it.each(['SignatureA', 'SignatureB', 'SignatureC', 'SignatureD', 'SignatureE'])(
  'writes %s for all mail programs',
  templateName => {
    // Some values hold characters with a meaning in HTML or CSS: `&` and `<` in the name, a
    // semicolon in the colour, quotes in the photo's address.
    const data = {
      ...{ templateName, name: 'Ann & <Ben>', title: 'Cook', tintColor: 'red;background:blue' },
      ...{
        email: 'ann@example.org',
        phone: '12',
        fax: '34',
        address: 'Am See 1',
        websiteURL: 'a.b',
      },
      ...{ twitterHandle: '@ann', photoURL: 'https://x.example/"a".png?msw=50&msh=20' },
    };
    const html = RenderSignatureData(data);
    // Parsed again, so that the checks see text and attributes as a reader of the HTML gets them,
    // with escapes undone.
    const page = new DOMParser().parseFromString(html, 'text/html').body;
    expect(page.textContent).toMatch(/Ann & <Ben>.*Cook.*ann@example\.org.*12.*34\u00a0\(Fax\)/);
    const addresses = [...page.querySelectorAll('a')].map(link => link.getAttribute('href'));
    expect(addresses).toEqual(
      expect.arrayContaining([
        ...['mailto:ann@example.org', 'tel:12', 'tel:34', 'http://a.b', 'https://twitter.com/ann'],
        'https://maps.google.com/?q=Am%20See%201',
      ]),
    );
    expect(page.querySelector('img')!.getAttribute('src')).toBe(data.photoURL);
    const names = new Set([...page.querySelectorAll('*')].map(({ localName }) => localName));
    const known = ['a', 'div', 'img', 'span', 'table', 'tbody', 'td', 'tr'];
    // Compared with an empty list, so that a failure names the elements that are not expected.
    expect([...names].filter(name => !known.includes(name))).toEqual([]);
    // `blue` would mean that the second declaration in the colour had come through, and
    // `undefined` that a missing value had been written out.
    expect(html).not.toMatch(/blue|undefined|class=|kestova/);
  },
);

it('leaves out what is missing', () => {
  expect(RenderSignatureData({ templateName: 'SignatureC', title: 'Cook' })).not.toContain('Cook');
  // An unknown template name and a missing one both fall back to `SignatureA`.
  expect(RenderSignatureData({ templateName: 'Z' })).toBe(RenderSignatureData({}));
  expect(RenderSignatureData({})).not.toMatch(/<img|<a /);
});
