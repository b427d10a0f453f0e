import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as Tested from './adjust-images';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/internal_packages/message-list/lib/adjust-images.ts');
});
afterAll(() => opened?.close());

it.each([
  ['width="600" height="300"', ['100vw', '50vw']],
  ['width="600"', ['100vw', '']],
  ['style="max-width: 10px" width="600" height="300"', ['10px', '']],
  ['style="width: 50%" height="300"', ['', '']], // their units cannot be compared
])('limits an image with %s to %j', async (attributes, limits) => {
  const found = await opened.page.evaluate(attributes => {
    document.body.innerHTML = `<img ${attributes}>`;
    tested.adjustImages(document);
    const { maxWidth, maxHeight } = document.images[0]!.style;
    return [maxWidth, maxHeight];
  }, attributes);
  expect(found).toEqual(limits);
});

it('mends addresses that begin with encoded blanks', async () => {
  const source = await opened.page.evaluate(() => {
    document.body.innerHTML = '<img src="%20%20data:,a%20b">';
    tested.adjustImages(document);
    return document.images[0]!.getAttribute('src');
  });
  expect(source).toBe('data:,a%20b');
});

it('marks pictures that cannot be had', async () => {
  const marked = await opened.page.evaluate(async () => {
    const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
    document.body.innerHTML = `<img src="${dot}"><img src="data:,">`;
    tested.adjustImages(document);
    await Promise.allSettled([...document.images].map(image => image.decode()));
    await new Promise(requestAnimationFrame);
    return [...document.images].map(({ className }) => className);
  });
  expect(marked).toEqual(['', 'qz-missing']);
});
