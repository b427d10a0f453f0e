/** The popover and the dialog of a page, without the rest of the client. */
import { Actions } from '../../app/src/flux/actions';
import { useImageManifest } from '../../app/src/flux/models/utils/image-names';
import { ModalStore } from '../../app/src/flux/stores/modal-store';
import { PopoverStore } from '../../app/src/flux/stores/popover-store';

export { Actions };

const square =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="14" height="14"/>';
useImageManifest({ 'modal-close.png': square }, 'linux');

/** What has happened to both, in order. */
export const events: string[] = [];
PopoverStore.listen(() => events.push(`popover ${PopoverStore.isOpen}`));
ModalStore.listen(() => events.push(`modal ${ModalStore.isOpen}`));

interface Popover {
  /** Left, top, width, height. */
  readonly origin: readonly [number, number, number, number];
  readonly size: readonly [width: number, height: number];
  readonly direction: 'up' | 'down' | 'left' | 'right';
  readonly fallbackDirection?: 'up' | 'down' | 'left' | 'right';
  readonly closeOnAppBlur?: boolean;
}

export function openPopover({ origin, size: [width, height], ...options }: Popover): void {
  const [left, top, originWidth, originHeight] = origin;
  Actions.openPopover(
    <div style={{ width, height, padding: 10 }}>
      <button id="choice" />
      <input id="field" />
    </div>,
    {
      ...options,
      originRect: new DOMRect(left, top, originWidth, originHeight),
      callback: () => events.push('callback'),
    },
  );
}

export function openModal(height: number): void {
  const component = (
    <div style={{ height }}>
      <input />
      <button id="first" tabIndex={2} />
    </div>
  );
  Actions.openModal({ component, height, width: 300 });
}
