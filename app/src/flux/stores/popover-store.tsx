import type { ReactElement } from 'react';
import { FixedPopover } from '../../components/fixed-popover';
import { unzoomed } from '../../platform/page-zoom';
import { Actions, type PopoverOptions } from '../actions';
import { FloatingStore } from './floating-store';

/** The window's one popover. */
class PopoverStoreClass extends FloatingStore {
  constructor() {
    super('quenby-popover-container');
    this.listenTo(Actions.openPopover, this.openPopover);
    this.listenTo(Actions.closePopover, this.closePopover);
  }

  openPopover(content: ReactElement, { callback, originRect, ...options }: PopoverOptions): void {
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
