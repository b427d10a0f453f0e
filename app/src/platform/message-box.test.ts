/*
 * Runs the message box in a real page and answers it by keyboard and mouse, as a person would. All
 * tests share one page, and boxes queue there: each test must answer what it opens, or the next
 * one's box never appears. The page counts presses of its own button and records the keys that
 * reach it, which shows what a box lets through.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';
import type { MessageBoxAnswer, MessageBoxOptions } from './dialog-options';

let module: PageModule;
let page: Page;

beforeAll(async () => {
  module = await openPageModule('app/src/platform/message-box.ts', {
    html: `<!doctype html><body><button onclick="pressed++">Archive</button><input />`,
  });
  page = module.page;
  await page.evaluate(() => {
    // The box listens on window, ahead of this listener on document, so a key it stops is never
    // recorded. The list is not emptied between tests: those that expect it empty must run before
    // one that types into the page.
    Object.assign(window, { quenbyHost: {}, pressed: 0, keys: [] });
    document.addEventListener('keydown', event => (window as any).keys.push(event.key), true);
  });
});
afterAll(() => module.close());

beforeEach(() => page.locator('input').focus());

const question: MessageBoxOptions = {
  message: 'Delete the draft?',
  buttons: ['Delete', 'Keep', 'Ask Later'],
  defaultId: 1,
  cancelId: 2,
};

/** Shows a box; the function given back waits for its answer. */
async function ask(options: Partial<MessageBoxOptions> = {}) {
  // Passes back a place in the list, not the promise: evaluate would wait for that, and no key
  // could be pressed meanwhile. push returns the new length, so the first box gets 1 - 1 = 0.
  const number = await page.evaluate(
    box => {
      const answers = ((window as any).answers ??= []);
      return answers.push((window as any).tested.showMessageBox(box)) - 1;
    },
    { ...question, ...options },
  );
  return () => page.evaluate(n => (window as any).answers[n] as Promise<MessageBoxAnswer>, number);
}

const boxes = () => page.locator('quenby-message-box');

// Focus starts on the default button, 1. The first button is at the right end of the row, so
// ArrowRight leads to 1 - 1 = 0 and ArrowLeft to 1 + 1 = 2. Tab follows the order of the elements,
// also to 2.
it.each([
  ['Enter', 1],
  ['Escape', 2],
  ['ArrowRight Enter', 0],
  ['ArrowLeft Space', 2],
  ['Tab Enter', 2],
])('answers %s with button %i, and gives the focus back', async (keys, response) => {
  const answer = await ask();
  for (const key of keys.split(' ')) await page.keyboard.press(key);
  expect(await answer()).toEqual({ response, checkboxChecked: false });
  expect(await page.evaluate(() => document.activeElement!.tagName)).toBe('INPUT');
  // No shortcut of the page may act on a key that answers a question.
  expect(await page.evaluate(() => (window as any).keys)).toEqual([]);
});

it('is answered by none of the keys of a text that somebody is typing', async () => {
  await page.evaluate(() => (window as any).tested.followTyping());
  await page.keyboard.type('Dear');
  const answer = await ask();
  await page.keyboard.type(' Ann,\n\nThe plans are here');
  await expect.poll(() => boxes().count()).toBe(1);
  // Whoever has looked up means the box.
  await page.waitForTimeout(1000);
  await page.keyboard.press('Space');
  expect((await answer()).response).toBe(1);
});

it('tells whether its checkbox was ticked', async () => {
  const answer = await ask({ checkboxLabel: 'Do not ask again' });
  await page.getByLabel('Do not ask again').check();
  // The tick has moved the focus to the checkbox. With no button focused, Enter chooses the
  // default, 1.
  await page.keyboard.press('Enter');
  expect(await answer()).toEqual({ response: 1, checkboxChecked: true });
});

it('shows one box at a time, and nothing below it can be pressed', async () => {
  const first = await ask();
  const second = await ask({ message: 'And the other one?' });
  expect(await boxes().getByRole('heading').allInnerTexts()).toEqual(['Delete the draft?']);
  // A click at bare coordinates lands on whatever is on top there; a locator's click would wait
  // for the covered button instead.
  const place = (await page.getByText('Archive').boundingBox())!;
  await page.mouse.click(place.x + 5, place.y + 5);
  expect(await page.evaluate(() => (window as any).pressed)).toBe(0);

  // Without exact, the heading "Delete the draft?" would match too.
  await boxes().getByText('Delete', { exact: true }).click();
  expect((await first()).response).toBe(0);
  await boxes().getByText('And the other one?').waitFor();
  await page.keyboard.press('Escape');
  expect((await second()).response).toBe(2);
});

it('puts buttons that are too wide for a row below each other', async () => {
  const buttons = ['This event only', 'This and all later events', 'All events', 'Cancel'];
  const answer = await ask({ buttons, cancelId: 3 });
  const places = await Promise.all(
    buttons.map(label => boxes().getByText(label, { exact: true }).boundingBox()),
  );
  // Buttons in one row would share a y; four different ones mean four rows.
  expect(new Set(places.map(place => place!.y)).size).toBe(buttons.length);
  await page.keyboard.press('Escape');
  await answer();
});

it('shows its buttons whole below hundreds of lines', async () => {
  const answer = await ask({ detail: 'member@example.org\n'.repeat(300) });
  const place = await boxes().getByRole('button', { name: 'Keep' }).boundingBox();
  expect(place!.height).toBeGreaterThan(20);
  await page.keyboard.press('Escape');
  await answer();
});
