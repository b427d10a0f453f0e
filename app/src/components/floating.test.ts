/*
 * Drives popovers and dialogs in a real page, with the real stylesheet, and checks where they
 * stand, what closes them and where the keyboard goes. One page serves all the tests: `beforeAll`
 * opens it and compiles the styles, and `beforeEach` closes what the test before left open and
 * empties the list of events. The size of the window is not reset there, so a test that changes it
 * has to put it back. What is opened is waited for until it stands still, and what happens later,
 * such as closing or focusing, is polled.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';
import type * as Tested from '../../../testing/pages/floating';
import { StyleCompiler } from '../browser/style-compiler';
import { coreImportPaths } from '../themes/core-stylesheets';

declare const tested: typeof Tested;

const app = fileURLToPath(new URL('../..', import.meta.url));
/**
 * The places expected below follow from this size. The middle is at 500, 400, and an origin of
 * [450, 380, 100, 40] lies exactly around it.
 */
const WIDTH = 1000;
const HEIGHT = 800;

let cacheFolder: string;
let opened: PageModule;
let page: PageModule['page'];

beforeAll(async () => {
  opened = await openPageModule('testing/pages/floating.tsx');
  ({ page } = opened);
  await page.setViewportSize({ width: WIDTH, height: HEIGHT });
  const path = join(app, 'static/style/components/floating.less');
  const importPaths = coreImportPaths(app);
  cacheFolder = await mkdtemp(join(tmpdir(), 'quenby-styles-'));
  const compiler = new StyleCompiler({ resourcePath: app, configDirPath: cacheFolder });
  const { [path]: sheet } = compiler.compile({ paths: [path], importPaths, isRTL: false });
  // The compiler answers for each path, with `css` or with something else. The latter goes into
  // the message, as unstyled panels would only fail later, by their numbers.
  if (!sheet || !('css' in sheet)) throw new Error(JSON.stringify(sheet));
  await page.addStyleTag({ content: `${sheet.css} body { margin: 0; height: 100vh }` });
  await page.evaluate(() => {
    // Something that can take the focus and belongs to no popover or dialog.
    const button = document.createElement('button');
    button.id = 'outside';
    document.body.append(button);
  });
});
afterAll(async () => {
  // Setting up may have failed before there was a page or a folder.
  await opened?.close();
  if (cacheFolder) await rm(cacheFolder, { recursive: true });
});
beforeEach(async () => {
  await page.evaluate(() => {
    tested.Actions.closePopover();
    tested.Actions.closeModal();
  });
  // A popover that is still going would put its last event into the list of the next test. So the
  // list is emptied only after this.
  await page.waitForFunction(() => !document.querySelector('.fixed-popover, .modal'));
  // `splice` empties the array in place, and `void` keeps the removed events from being sent back.
  await page.evaluate(() => void tested.events.splice(0));
});

type Popover = Parameters<typeof Tested.openPopover>[0];

/** Opens one and waits until it stands still. */
async function openPopover(popover: Popover) {
  await page.evaluate(options => tested.openPopover(options), popover);
  const panel = page.locator('.popout .fixed-popover');
  // The class `popout` comes once the popover is measured and visible, and with it the animation.
  // A rectangle taken before its end would be that of a moving panel.
  await panel.evaluate(element =>
    Promise.all(
      element
        .closest('.popout')!
        .getAnimations()
        .map(({ finished }) => finished),
    ),
  );
  // A `DOMRect` has its numbers in getters, so it is made a plain object before it leaves the
  // page.
  const { left, top, right, bottom } = await panel.evaluate(
    element => element.getBoundingClientRect().toJSON() as DOMRect,
  );
  return { left, top, right, bottom };
}

/**
 * Answers at once, without waiting. Where closing may take a moment it has to be polled.
 */
const isOpen = () => page.locator('.fixed-popover').isVisible();

// 100 by 40 pixels around the middle of the window, unless another edge is tested.
it.each<[string, Partial<Popover>, object]>([
  ['below', { direction: 'down' }, { left: 390, top: 430 }],
  ['above', { direction: 'up' }, { left: 390, bottom: 370 }],
  ['at the left', { direction: 'left' }, { right: 440, top: 290 }],
  ['at the right', { direction: 'right' }, { left: 560, top: 290 }],
  ['on the other side', { direction: 'down', origin: [450, 700, 100, 40] }, { bottom: 690 }],
  [
    'where the caller prefers it',
    { direction: 'down', fallbackDirection: 'left', origin: [450, 600, 100, 40] },
    { right: 440, top: 510 },
  ],
  // Moved by what stuck out, and a little more.
  ['beside the edge', { direction: 'down', origin: [0, 400, 20, 20] }, { left: 11.5, top: 430 }],
  ['inside the window', { direction: 'right', size: [950, 200] }, { right: 988.5, top: 290 }],
  // What does not fit there is scrolled to.
  ['as high as the window', { direction: 'up', size: [200, 2000] }, { top: 11.5, bottom: 771.5 }],
])('shows a popover %s', async (_where, popover, place) => {
  // Each row replaces only what it names. An origin that ends at 420 has its popover begin at 430,
  // so the gap is 10 pixels, and a top of 290 is 110 above the middle at 400.
  const origin = [450, 380, 100, 40] as const;
  const shown = await openPopover({ origin, size: [200, 200], direction: 'up', ...popover });
  expect(shown).toMatchObject(place);
});

it('points at the same place of a page that is drawn larger', async () => {
  const zoom = (factor: string) =>
    page.evaluate(value => (document.documentElement.style.zoom = value), factor);
  await zoom('1.25');
  const origin = [450, 380, 100, 40] as const;
  const shown = await openPopover({ origin, size: [200, 100], direction: 'down' });
  // The origin is given in window pixels and its middle stays at 500. The gap grows with the page:
  // 420 + 10 × 1.25 = 432.5.
  expect((shown.left + shown.right) / 2).toBeCloseTo(500, 0);
  expect(shown.top).toBeCloseTo(432.5, 0);
  // The page is shared, and the next tests count in unzoomed pixels.
  await zoom('');
});

it('replaces the popover that is open, and tells of both', async () => {
  const popover: Popover = { origin: [450, 380, 100, 40], size: [200, 100], direction: 'down' };
  await openPopover(popover);
  await openPopover(popover);
  // The end of the first is told before the beginning of the second, hence `false` between the two
  // `true`.
  expect(await page.evaluate(() => tested.events)).toEqual([
    ...['popover true', 'callback', 'popover false', 'popover true', 'callback'],
  ]);
});

it('closes a popover when the person turns to something else', async () => {
  const popover: Popover = { origin: [450, 380, 100, 40], size: [200, 100], direction: 'down' };
  const field = page.locator('#field');
  const isFocused = () => field.evaluate(element => element === document.activeElement);

  await openPopover(popover);
  // The focus arrives with a delay, and Escape is heard only while it is inside the popover.
  await expect.poll(isFocused).toBe(true);
  // The panel takes the focus itself after such a press, which is why Escape still reaches it in
  // the next step.
  await page.mouse.click(600, 520); // a blank spot within
  expect(await isOpen()).toBe(true);
  await page.keyboard.press('Escape');
  await expect.poll(isOpen).toBe(false);

  // The focus goes to another element, the window changes its size, and the focus goes nowhere.
  // One pixel of height is enough for a resize event.
  for (const leave of [
    () => page.locator('#outside').focus(),
    () => page.setViewportSize({ width: WIDTH, height: HEIGHT + 1 }),
    () => field.blur(),
  ]) {
    await openPopover(popover);
    await expect.poll(isFocused).toBe(true);
    await leave();
    await expect.poll(isOpen).toBe(false);
  }

  // A form with something in it stays until somebody closes it, or gives it up for another.
  await openPopover(popover);
  // The mark has to be on something within the panel: the popover looks for a descendant that
  // carries it.
  await page.locator('.fixed-popover').evaluate(panel => {
    panel.firstElementChild!.setAttribute('data-unsaved', '');
  });
  await page.locator('#outside').focus();
  // Puts the height back, and is at the same time a resize that this form must survive.
  await page.setViewportSize({ width: WIDTH, height: HEIGHT });
  for (const answer of ['Cancel', 'Discard']) {
    await page.evaluate(options => tested.openPopover(options), popover);
    await page.getByRole('button', { name: answer }).click();
    // After Cancel the marked form is still there. After Discard a new popover has taken its
    // place, which has no mark.
    const count = answer === 'Discard' ? 0 : 1;
    await expect.poll(() => page.locator('[data-unsaved]').count()).toBe(count);
  }

  await openPopover({ ...popover, closeOnAppBlur: false });
  await expect.poll(isFocused).toBe(true);
  await field.blur();
  expect(await isOpen()).toBe(true);
  // This point is within the origin, 450 to 550 by 380 to 420. The popover lays an element over it
  // that closes on a press.
  await page.mouse.click(500, 400); // what it points at
  await expect.poll(isOpen).toBe(false);
});

it('leads Tab from the last control of a popover to its first, and back', async () => {
  await openPopover({ origin: [450, 380, 100, 40], size: [200, 100], direction: 'down' });
  const focused = () => page.evaluate(() => document.activeElement!.id);
  await expect.poll(focused).toBe('field');
  // With two stops, the second step is the one that wraps: from `choice`, the last, to `field`,
  // the first.
  for (const [key, id] of [
    ['Tab', 'choice'],
    ['Tab', 'field'],
    ['Tab', 'choice'],
    ['Shift+Tab', 'field'],
  ] as const) {
    await page.keyboard.press(key);
    expect(await focused()).toBe(id);
  }
});

it('shows a dialog no larger than the window, until it is dismissed', async () => {
  const modal = page.locator('.modal');
  const open = async () => {
    await page.evaluate(() => tested.openModal(2000));
    await page.locator('.animate .modal').waitFor();
  };
  await page.setViewportSize({ width: WIDTH, height: HEIGHT });
  await open();
  // The content is 2000 pixels high, so the limit decides: 95 % of 800, which is 760.
  expect(await modal.evaluate(element => element.clientHeight)).toBe(0.95 * HEIGHT);
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('first');
  // A press within the dialog, beside its controls, does not dismiss it.
  await modal.click({ position: { x: 150, y: 300 } });
  expect(await modal.isVisible()).toBe(true);
  // It would be taken for the next one.
  await page.keyboard.press('Escape');
  await expect.poll(() => modal.isVisible()).toBe(false);

  for (const dismiss of [
    () => page.mouse.click(10, 10),
    () => page.locator('.modal-close').click(),
    () => page.keyboard.press('Escape'),
  ]) {
    await open();
    await dismiss();
    await expect.poll(() => modal.isVisible()).toBe(false);
  }
});

it('has the keyboard to itself while it is open, and gives it back in the same place', async () => {
  const text = await page.evaluateHandle(() => {
    const element = document.createElement('div');
    element.contentEditable = 'true';
    element.textContent = 'ab';
    document.body.append(element);
    element.focus();
    return element;
  });
  // Puts the caret between the two letters. Each round types an `x` there, so "ab" becomes "axb"
  // and then "axxb"; a caret that was lost would show in the order.
  await page.keyboard.press('ArrowRight');
  const popover: Popover = { origin: [450, 380, 100, 40], size: [200, 100], direction: 'down' };
  for (const open of [
    () => openPopover(popover),
    async () => {
      await page.evaluate(() => tested.openModal(200));
      await page.locator('.animate .modal').waitFor();
      // Shortcuts listen there.
      const keys = await page.evaluateHandle(() => {
        const heard: string[] = [];
        document.addEventListener('keydown', ({ key }) => heard.push(key));
        // Returned as a handle, so that `jsonValue` reads what has been heard by then and not a
        // copy from before the key.
        return heard;
      });
      await page.keyboard.press('Delete');
      expect(await keys.jsonValue()).toEqual([]);
    },
  ]) {
    await open();
    await page.keyboard.press('Escape');
    // Typing before the focus is back would send the letter elsewhere.
    await expect
      .poll(() => text.evaluate(element => element === document.activeElement))
      .toBe(true);
    await page.keyboard.type('x');
  }
  expect(await text.textContent()).toBe('axxb');
});
