import { Component } from 'react';
import { isEditable } from '../components/focusable-elements';
import { noteFocus } from '../platform/former-focus';
import { focusListInSight } from '../services/list-in-sight';

interface SheetFocusProps {
  /** How many sheets lie on top of each other. */
  readonly depth: number;
}

/** Gives the focus back to the sheet below when one closes: else the Tab key would begin at the window's top. */
export class SheetFocus extends Component<SheetFocusProps> {
  static readonly displayName = 'SheetFocus';
  private readonly former: (() => void)[] = [];

  /** While the sheet below can still have the focus. */
  override getSnapshotBeforeUpdate({ depth }: SheetFocusProps) {
    return this.props.depth > depth ? noteFocus() : null;
  }

  override componentDidUpdate(
    { depth: formerDepth }: SheetFocusProps,
    _state: object,
    giveBack: (() => void) | null,
  ) {
    const { depth } = this.props;
    if (giveBack) this.former[depth - 1] = giveBack;
    if (depth >= formerDepth) return;
    const giveBackFormer = this.former[depth];
    this.former.length = depth;
    // A telephone that is turned on its side closes a sheet below the composer. What is typed there next
    // would be taken for shortcuts.
    const focused = document.activeElement as HTMLElement | null;
    const isWriting = focused && (isEditable(focused) || focused.matches('input, textarea'));
    if (isWriting && !focused.closest('.layer')) return;
    giveBackFormer?.();
    // It was nowhere, or what had it has gone.
    if (document.activeElement?.closest('.layer:not([inert])')) return;
    focusListInSight();
  }

  override render() {
    return null;
  }
}
