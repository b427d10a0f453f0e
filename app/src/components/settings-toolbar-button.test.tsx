// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { useImageManifest } from '../flux/models/utils/image-names';
import { SettingsToolbarButton } from './settings-toolbar-button';

const setActiveTheme = vi.fn();

beforeEach(() => {
  vi.stubGlobal('AppEnv', { themes: { setActiveTheme } });
  useImageManifest({}, 'browser');
});
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
});

const button = () => document.querySelector<HTMLElement>('[aria-label="Settings"]')!;
const menu = () => document.querySelector<HTMLElement>('[role="menu"]');

it.each([
  ['below the button', 800, 300, '300px'],
  ['inside a window that ends beside it', 800, 780, '604px'],
  ['at the edge of the narrowest window', 200, 100, '6px'],
])('opens its menu %s', (_case, width, buttonLeft, left) => {
  vi.stubGlobal('innerWidth', width);
  render(<SettingsToolbarButton />);
  button().getBoundingClientRect = () => ({ left: buttonLeft, bottom: 30 }) as DOMRect;
  act(() => button().click());
  expect([menu()!.style.left, menu()!.style.top]).toEqual([left, '34px']);
  act(() => button().click());
  expect(menu()).toBeNull();
});

it('changes the theme and keeps the focus', () => {
  render(<SettingsToolbarButton />);
  act(() => button().click());
  const dark = [...menu()!.querySelectorAll('button')].find(each => each.textContent === 'Dark')!;
  const press = new MouseEvent('mousedown', { bubbles: true, cancelable: true });
  act(() => void dark.dispatchEvent(press));
  expect(press.defaultPrevented).toBe(true);
  expect(setActiveTheme).toHaveBeenCalledWith('ui-dark');
  expect(menu()).toBeNull();
});
