// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { useImageManifest } from '../flux/models/utils/image-names';
import { BoldedSearchResult } from './bolded-search-result';
import { Flexbox } from './flexbox';
import { Notification } from './notification';
import { ResizableRegion } from './resizable-region';
import { RetinaImg } from './retina-img';
import { Spinner } from './spinner';
import { Switch } from './switch';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('AppEnv', { savedState: {} });
  const names = ['star.png', 'star-selected.png', 'fine@2x.png', 'folder.png'];
  useImageManifest(Object.fromEntries(names.map(name => [name, `images/${name}`])), 'linux');
});
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const wait = (milliseconds: number) => act(() => void vi.advanceTimersByTime(milliseconds));
const click = (element: Element | null) => act(() => (element as HTMLElement).click());

it.each([
  [{ name: 'star.png', active: true, selected: true }, 'images/star-selected.png'],
  [{ name: 'star.png', active: true, fallback: 'folder.png' }, undefined],
  [{ name: 'none.png', fallback: 'folder.png' }, 'images/folder.png'],
  [{ name: 'star.png', url: 'quenby://x/assets/a.png' }, '/packages/x/assets/a.png'],
])('finds the image for %j', (props, address) => {
  const { container } = render(<RetinaImg {...props} />);
  expect(container.querySelector('img')!.getAttribute('src') ?? undefined).toBe(address);
});

it('shows an image for fine displays at the size that is asked for', () => {
  const style = { width: 16, marginTop: '2px', left: '50%' };
  const { container } = render(<RetinaImg name="fine.png" style={style} />);
  const { width, marginTop, left } = container.querySelector('img')!.style;
  expect([width, marginTop, left, style.width]).toEqual(['32px', '4px', '50%', 16]);
});

it('lays out a box as told', () => {
  const { container } = render(<Flexbox inline direction="column" style={{ display: 'block' }} />);
  expect(container.innerHTML).toBe(
    '<div style="flex-direction: column; position: relative; display: inline-flex; height: 100%;"></div>',
  );
});

it('shows a spinner only for work that takes a while', () => {
  const { container, draw } = render(<Spinner visible />);
  const classes = () => container.firstElementChild!.className;
  wait(299);
  draw(<Spinner visible={false} />);
  wait(1000);
  expect(classes()).toBe('spinner hidden paused');
  draw(<Spinner visible />);
  wait(300);
  expect(classes()).toBe('spinner');
  draw(<Spinner visible={false} />);
  wait(249);
  expect(classes()).toBe('spinner hidden');
  wait(1);
  expect(classes()).toBe('spinner hidden paused');
});

it('asks whether a banner is wanted at all, once it has been dismissed', () => {
  const banner = (
    <Notification
      title="Offer"
      subtitle="Cheap"
      displayName="offer"
      isDismissable
      isPermanentlyDismissable
    />
  );
  const show = () => {
    removeRendered();
    return render(banner).container;
  };
  let container = show();
  expect(container.querySelector('.subtitle')!.textContent).toBe('Cheap');
  click(container.querySelector('.action'));
  expect(container.innerHTML).toBe('<span></span>');
  container = show();
  const subtitle = container.querySelector('.subtitle');
  expect(subtitle!.textContent).toBe('Don’t show this again');
  click(subtitle);
  expect([container.innerHTML, show().innerHTML]).toEqual(['<span></span>', '<span></span>']);
});

it('shows that a banner is at work, also when that fails', async () => {
  let fail!: () => void;
  const fn = () => new Promise<void>((_, reject) => (fail = reject));
  const { container } = render(<Notification title="Offline" actions={[{ label: 'Retry', fn }]} />);
  const action = container.querySelector('.action')!;
  click(action);
  expect(action.className).toBe('action loading');
  await act(async () => fail());
  expect(action.className).toBe('action');
});

it('resizes between its limits, and tells the size once more at the end', () => {
  const sizes: unknown[] = [];
  const { Bottom } = ResizableRegion.Handle;
  const region = (initialHeight: number) => (
    <ResizableRegion
      handle={Bottom}
      initialHeight={initialHeight}
      minHeight={100}
      maxHeight={400}
      onResize={size => sizes.push(size)}
    />
  );
  const { container, draw } = render(region(200));
  const mouse = (type: string, pageY: number, button = 0) =>
    act(() => {
      const event = new MouseEvent(type, { bubbles: true, button, clientY: pageY });
      Object.defineProperty(event, 'pageY', { value: pageY });
      container.querySelector('.flexbox-handle-bottom')!.dispatchEvent(event);
    });
  mouse('mousedown', 200, 2);
  mouse('mousemove', 300);
  mouse('mousedown', 200);
  for (const pageY of [-50, 300, 900]) mouse('mousemove', pageY);
  mouse('mouseup', 900);
  mouse('mousemove', 120);
  expect(sizes).toEqual([100, 300, 400, 400]);
  draw(region(250));
  expect((container.firstElementChild as HTMLElement).style.height).toBe('250px');
});

it('leaves a region to follow the window until its edge is dragged', () => {
  const onResize = vi.fn();
  const { container } = render(<ResizableRegion initialWidth="50vw" onResize={onResize} />);
  const region = container.firstElementChild as HTMLElement;
  for (const type of ['mousedown', 'mouseup']) {
    const event = new MouseEvent(type, { bubbles: true });
    act(() => void region.querySelector('.flexbox-handle-right')!.dispatchEvent(event));
  }
  expect(region.style.width).toBe('50vw');
  expect(onResize.mock.calls.flat().filter(Boolean)).toEqual([]);
});

it('turns a switch by mouse and keyboard, but not by leaving it', () => {
  const onChange = vi.fn();
  const { container } = render(<Switch checked label="Sounds" onChange={onChange} />);
  const element = container.querySelector('[role="switch"][aria-checked="true"]')!;
  click(element);
  for (const key of [' ', 'Enter', 'Tab'])
    act(() => void element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  expect(onChange).toHaveBeenCalledTimes(3);
});

it.each([
  ['Archive/Receipts', 'rec', 'Archive/<strong>Rec</strong>eipts'],
  ['recrec', 'rec', '<strong>rec</strong><strong>rec</strong>'],
  ['Archive', 'chi', 'Archive'],
  ['Входящие', 'вх', '<strong>Вх</strong>одящие'],
  ['a.b axb', 'a.b', '<strong>a.b</strong> axb'],
])('in %j emphasizes %j', (value, query, html) => {
  const { container } = render(<BoldedSearchResult value={value} query={query} />);
  expect(container.innerHTML).toBe(`<span class="search-result">${html}</span>`);
});
