// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { BrowserThemes, storedFlavour } from './browser-themes';

it.each([
  ['ui-light', 'light', '#f3f1ed'],
  ['My Dark One', 'dark', '#16171b'],
  [undefined, 'light', '#f3f1ed'],
])('shows the theme "%s" as the %s look, also around the page', (name, flavour, colour) => {
  document.head.innerHTML = '<meta name="theme-color"><link id="quenby-theme" rel="stylesheet">';
  new BrowserThemes().setActiveTheme(name);
  expect(storedFlavour()).toBe(flavour);
  expect(document.querySelector('link')!.href).toContain(`app-styles-${flavour}`);
  expect(document.querySelector('meta')!.content).toBe(colour);
});
