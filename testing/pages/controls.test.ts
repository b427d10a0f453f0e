/*
 * Renders the style page in a browser and looks for what a picture would show as broken: images
 * without content, labels wider than their box, icons or selections that vanish under forced
 * colours. One page serves all tests, so each sets the size, view and theme it needs. Findings
 * come back as HTML, so a failure names the elements.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openStylePage, type StylePage } from '../style-page';

/** Names a folder that gets pictures of all views, for whoever wants to look at them. */
const { QUENBY_SCREENSHOTS: pictures } = process.env;

let styles: StylePage;
beforeAll(async () => void (styles = await openStylePage()));
afterAll(() => styles.close());

it.each([
  ['ui-light', 1280, 800],
  ['ui-light', 900, 600],
  ['ui-dark', 1280, 800],
  ['ui-dark', 900, 600],
])('%s shows its controls whole at %i × %i', async (theme, width, height) => {
  const { page } = styles;
  await page.setViewportSize({ width, height });
  for (const view of ['mailbox', 'controls'] as const) {
    await styles.show(view, theme);
    await page.waitForFunction(() => [...document.images].every(image => image.complete));
    const broken = await page.evaluate(() => {
      // One pixel is allowed for rounding: with a clientWidth of 80, a scrollWidth of 81 passes
      // and 82 is reported.
      const isCut = (element: Element) => element.scrollWidth > element.clientWidth + 1;
      return [
        ...[...document.images].filter(image => image.naturalWidth === 0),
        ...[...document.querySelectorAll('.btn, .menu .item, .sidebar-row, label')].filter(isCut),
      ].map(element => element.outerHTML);
    });
    expect(broken).toEqual([]);
    if (pictures) {
      await page.screenshot({ path: join(pictures, `${theme}-${view}-${width}.png`) });
    }
  }
});

it('shows its icons and what is selected where the system replaces all colours', async () => {
  const { page } = styles;
  // Stays on for the shared page until the last line sets it back.
  await page.emulateMedia({ forcedColors: 'active' });
  await styles.show('mailbox', 'ui-light');
  const invisible = await page.evaluate(() => {
    const surface = getComputedStyle(document.body).backgroundColor;
    const all = (selector: string) => [...document.querySelectorAll(selector)];
    // An icon painted in the colour of the page behind it cannot be seen, and a selected row needs
    // an outline once its own background is replaced.
    return [
      ...all('img.content-mask').filter(icon => getComputedStyle(icon).backgroundColor === surface),
      ...all('.selected').filter(row => getComputedStyle(row).outlineStyle === 'none'),
    ].map(element => element.outerHTML);
  });
  expect(invisible).toEqual([]);
  await page.emulateMedia({ forcedColors: 'none' });
});
