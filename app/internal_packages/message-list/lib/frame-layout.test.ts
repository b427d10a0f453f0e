import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as Tested from './frame-layout';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/internal_packages/message-list/lib/frame-layout.ts');
});
afterAll(() => opened?.close());

it.each([
  ['in an element', '<div style="min-height: 100vh; padding: 20px">a</div><p>b</p>'],
  ['in a sheet', '<style>div { height: 100dvh; margin: 20px }</style><div>a</div><p>b</p>'],
])('lets a message be as high as it is that wants the height of its frame %s', async (_, html) => {
  const heights = await opened.page.evaluate(html => {
    document.body.innerHTML = html;
    tested.forgetFrameHeight(document.body);
    return [document.body.scrollHeight, innerHeight];
  }, html);
  expect(heights[0]).toBeLessThan(heights[1]! / 2);
});

it.each([
  ['<p>\u05e9\u05dc\u05d5\u05dd</p>', 'rtl'],
  ['<style>p { color: red }</style> <div dir="rtl"><b>1</b></div>', 'rtl'],
  ['<p>Hello</p><p dir="rtl">\u05e9\u05dc\u05d5\u05dd</p>', 'ltr'],
])('lets the document of %j run %s', async (html, direction) => {
  const found = await opened.page.evaluate(html => {
    document.body.innerHTML = `<div dir="auto">${html}</div>`;
    tested.followDirection(document.body);
    return document.documentElement.dir;
  }, html);
  expect(found).toBe(direction);
});
