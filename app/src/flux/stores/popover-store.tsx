import type { ReactElement } from 'react';
import { FixedPopover, holdsUnsavedForm } from '../../components/fixed-popover';
import { localized } from '../../intl';
import { dialogBridge } from '../../platform/dialog-bridge';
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

  async openPopover(
    content: ReactElement,
    { callback, originRect, ...options }: PopoverOptions,
  ): Promise<void> {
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

/** The form in the present popover goes with it. */
async function mayDiscardChanges(): Promise<boolean> {
  const { response } = await dialogBridge.showMessageBox({
    type: 'question',
    message: localized('Discard your changes?'),
    buttons: [localized('Discard'), localized('Cancel')],
    defaultId: 1,
    cancelId: 1,
  });
  return response === 0;
}
