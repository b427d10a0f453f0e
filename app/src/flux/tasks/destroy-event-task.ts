import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Event } from '../models/event';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  events: Attributes.Collection({ modelKey: 'events', itemClass: Event }),
};

export interface DestroyEventTask extends MembersOf<typeof attributes> {}

/** Deletes calendar events of one account. */
export class DestroyEventTask extends Task {
  static override attributes = attributes;

  static forRemoving({ events }: { readonly events: readonly Event[] }): DestroyEventTask {
    return new DestroyEventTask({ events, accountId: events[0]?.accountId });
  }

  override label(): string {
    return this.events.length === 1
      ? localized('Deleting event...')
      : localized('Deleting %@ events...', this.events.length);
  }
}
