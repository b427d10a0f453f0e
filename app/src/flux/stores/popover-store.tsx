import type { ReactElement } from 'react';
import { FixedPopover, holdsUnsavedForm } from '../../components/fixed-popover';
import { unzoomed } from '../../platform/page-zoom';
import { mayDiscardChanges } from '../../services/discarded-changes';
import { Actions, type PopoverOptions } from '../actions';
import { FloatingStore } from './floating-store';

/** The window's one popover. */
class PopoverStoreClass extends FloatingStore {
  constructor() {
    super('quenby-popover-container');
    this.listenTo(Actions.openPopover, this.openPopover);
    this.listenTo(Actions.closePopover, this.closePopover);
  }

  async openPopover(
    content: ReactElement,
    { callback, originRect, ...options }: PopoverOptions,
  ): Promise<void> {
    // The form in the present popover goes with it.
    if (holdsUnsavedForm(document) && !(await mayDiscardChanges())) return;
    const popover = (
      <FixedPopover {...options} originRect={unzoomed(originRect)}>
        {content}
      </FixedPopover>
    );
    this.open(popover, callback);
  }

  closePopover(whenClosed?: () => void): void {
    this.close(whenClosed);
  }
}

export const PopoverStore = new PopoverStoreClass();
