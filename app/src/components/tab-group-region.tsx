import {
  Component,
  createContext,
  createRef,
  type HTMLAttributes,
  type KeyboardEvent,
} from 'react';
import { isComposing } from '../platform/composing-keys';
import { focusableElements, isEditable } from './focusable-elements';

/** The region around a field, which can be asked to move on to the next one. */
export const TabGroupContext = createContext<TabGroupRegion | null>(null);

/**
 * Tab goes round within the fields of this region. What is marked with `data-passed-by-tab` lies between fields that
 * people fill in one after the other, and is reached by Shift+Tab alone.
 */
export class TabGroupRegion extends Component<HTMLAttributes<HTMLDivElement>> {
  static readonly displayName = 'TabGroupRegion';
  private readonly element = createRef<HTMLDivElement>();

  /** @param direction 1 for the next field, -1 for the one before */
  shiftFocus(direction: 1 | -1): void {
    const candidates = focusableElements(this.element.current!);
    const isStop = (element: HTMLElement) =>
      (element.tabIndex !== -1 || isEditable(element)) &&
      (direction === -1 || !element.closest('[data-passed-by-tab]'));
    if (!candidates.some(isStop)) return;
    const { length } = candidates;
    let index = candidates.indexOf(document.activeElement as HTMLElement);
    // Into the group from outside: the first one, or the last.
    if (index === -1 && direction === -1) index = length;
    do index = (index + direction + length) % length;
    while (!isStop(candidates[index]!));
    focus(candidates[index]!);
  }

  override render() {
    return (
      <TabGroupContext value={this}>
        <div {...this.props} ref={this.element} onKeyDown={event => this.moveByTab(event)} />
      </TabGroupContext>
    );
  }

  private moveByTab(event: KeyboardEvent) {
    if (event.key !== 'Tab' || event.defaultPrevented || isComposing(event.nativeEvent)) return;
    this.shiftFocus(event.shiftKey ? -1 : 1);
    event.preventDefault();
    event.stopPropagation();
  }
}

function focus(element: HTMLElement) {
  element.focus();
  const isText = element instanceof HTMLInputElement && element.type === 'text';
  if (!isText || element.classList.contains('no-select-end')) return;
  element.setSelectionRange(element.value.length, element.value.length);
}
