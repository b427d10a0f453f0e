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
    if (!(await mayFormGo())) return;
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

  /** For what is done beside it: a look at the calendar, or a swipe over the mail, must not cost what was typed. */
  closeUnlessUnsaved(): void {
    if (!holdsUnsavedForm(document)) this.close();
  }

  protected override goBack(): void {
    void mayFormGo().then(mayGo => mayGo && this.close());
  }
}

/** The form in the present popover goes with it. */
const mayFormGo = async () => !holdsUnsavedForm(document) || mayDiscardChanges();

export const PopoverStore = new PopoverStoreClass();
