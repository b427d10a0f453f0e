// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import type { MenuItem } from '../platform/context-menu';
import { menuBridge } from '../platform/menu-bridge';
import { AttachmentItem, type AttachmentItemProps } from './attachment-item';
import { inProportion } from './attachment-tiles/image-resize';
import { ImageAttachmentItem } from './image-attachment-item';

beforeEach(() => {
  vi.stubGlobal('AppEnv', { config: { get: () => undefined } });
  vi.stubGlobal('quenbyHost', { boot: { platform: 'linux' } });
});
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function fileTile(props: Partial<AttachmentItemProps> = {}) {
  const actions = { save: vi.fn(), open: vi.fn(), preview: vi.fn() };
  const { container } = render(
    <AttachmentItem
      focusable
      filePath="/files/a%b/report.pdf"
      displayName="report.pdf"
      onSaveAttachment={actions.save}
      onOpenAttachment={actions.open}
      onPreviewAttachment={actions.preview}
      {...props}
    />,
  );
  return { tile: container.firstElementChild as HTMLElement, ...actions };
}

const pressKey = (element: Element, key: string) =>
  act(() => void element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
const labels = (tile: Element) =>
  [...tile.querySelectorAll('[role=button]')].map(button => button.getAttribute('aria-label'));

it('does with a file what is asked for by pointer and keyboard', () => {
  const { tile, save, open, preview } = fileTile();
  expect(labels(tile)).toEqual(['Preview', 'Download']);
  const [previewButton, saveButton] = tile.querySelectorAll<HTMLElement>('[role=button]');
  act(() => saveButton!.click());
  pressKey(saveButton!, 'Enter');
  act(() => previewButton!.click());
  pressKey(tile, ' ');
  act(() => void tile.dispatchEvent(new MouseEvent('dblclick', { bubbles: true })));
  pressKey(tile, 'Enter');
  expect([save, preview, open].map(action => action.mock.calls.length)).toEqual([2, 2, 2]);

  act(() => tile.focus());
  pressKey(tile, 'Escape');
  expect(document.activeElement).toBe(document.body);
});

it.each([
  [{ onRemoveAttachment: () => {} }, 'Remove'],
  [{ onRemoveAttachment: () => {}, download: { state: 'downloading' } }, 'Remove'],
  [{ download: { state: 'downloading' } }, 'Cancel'],
  [{ download: { state: 'finished' } }, 'Download'],
])('with %j offers to %j', (props, label) => {
  const { tile, save } = fileTile(props);
  expect(labels(tile).at(-1)).toBe(label);
  act(() => tile.querySelector<HTMLElement>('.file-action-icon:last-child')!.click());
  expect(save).toHaveBeenCalledTimes(label === 'Download' ? 1 : 0);
});

it.each([
  [{}, ['Open', 'Preview', 'Save Into...']],
  [
    { onOpenAttachment: undefined, onPreviewAttachment: undefined, onRemoveAttachment: () => {} },
    ['Save Into...'],
  ],
  [
    {
      ...{ onOpenAttachment: undefined, onPreviewAttachment: undefined },
      ...{ onSaveAttachment: undefined, onRemoveAttachment: () => {} },
    },
    ['Remove'],
  ],
])('with %j has the menu %j', (props, items) => {
  const popup = vi.spyOn(menuBridge, 'popupTemplate').mockImplementation(() => {});
  const { tile } = fileTile(props);
  act(() => void tile.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true })));
  const template = popup.mock.calls[0]![0].filter(Boolean) as MenuItem[];
  expect(template.map(({ label }) => label)).toEqual(items);
});

it.each([
  ['application/pdf', 'application/pdf'],
  ['text/plain:x:file:///etc/passwd', 'application/octet-stream'], // would name another file
])('drags a file of type %j as %j', (contentType, type) => {
  const { tile } = fileTile({ contentType });
  const setData = vi.fn();
  const event = new Event('dragstart', { bubbles: true });
  const dataTransfer = { setData, setDragImage() {}, effectAllowed: 'all' };
  Object.assign(event, { dataTransfer });
  act(() => void tile.dispatchEvent(event));
  const text = `${type}:report.pdf:file:///files/a%b/report.pdf`;
  expect(setData.mock.calls).toEqual([['text/quenby-file-url', text]]);
  // A file manager would take away what it may move.
  expect(dataTransfer.effectAllowed).toBe('copy');
});

it.each([
  [5, null, '5%'],
  [6, '/a.png?percent=6', '6%'],
  [100, '/a.png', '97.5%'],
])('shows of a picture that has arrived to %i percent %j', (percent, source, width) => {
  const { container } = render(
    <ImageAttachmentItem filePath="/a.png" download={{ state: 'downloading', percent }} />,
  );
  expect(container.querySelector('.file-preview img')?.getAttribute('src') ?? null).toBe(source);
  expect(container.querySelector<HTMLElement>('.progress-foreground')!.style.width).toBe(width);
});

it('keeps the proportions of a picture that is drawn larger', () => {
  const present = { width: 200, height: 100 };
  expect(inProportion({ width: 300, height: 110 }, 2, present)).toEqual({
    width: 300,
    height: 150,
  });
  expect(inProportion({ width: 210, height: 200 }, 2, present)).toEqual({
    width: 400,
    height: 200,
  });
});
