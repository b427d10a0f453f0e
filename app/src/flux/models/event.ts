import { hub } from '../../global/hub';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { SortOrder } from '../attributes/sort-order';
import { Contact } from './contact';
import { Model } from './model';

const attributes = {
  ...Model.attributes,
  calendarId: Attributes.String({ modelKey: 'calendarId', jsonKey: 'cid', queryable: true }),
  ics: Attributes.String({ modelKey: 'ics' }),
  /** Shared by a recurring event and its exceptions. */
  icsuid: Attributes.String({ modelKey: 'icsuid', queryable: true }),
  recurrenceId: Attributes.String<string | null>({
    modelKey: 'recurrenceId',
    jsonKey: 'rid',
    queryable: true,
  }),
  status: Attributes.String<string | null>({ modelKey: 'status', queryable: true }),
  /** Both ends of the time that the event and its repetitions cover, in seconds since 1970. */
  recurrenceStart: Attributes.Number({
    modelKey: 'recurrenceStart',
    jsonKey: 'rs',
    queryable: true,
  }),
  recurrenceEnd: Attributes.Number({ modelKey: 'recurrenceEnd', jsonKey: 're', queryable: true }),
};

export interface EventParticipant {
  readonly email?: string | null;
}

export interface Event extends MembersOf<typeof attributes> {}

/** A calendar event, held as its iCalendar text. */
export class Event extends Model {
  static override attributes = attributes;
  static readonly searchable = true;
  static readonly searchFields = ['title', 'description', 'location', 'participants'];

  static override naturalSortOrder(): SortOrder {
    return attributes.id.descending();
  }

  // Not stored: whoever has read the iCalendar text sets them.
  declare title?: string;
  declare participants?: readonly EventParticipant[];

  isRecurrenceException(): boolean {
    return Boolean(this.recurrenceId);
  }

  isCancelled(): boolean {
    return this.status === 'CANCELLED';
  }

  masterEventUID(): string {
    return this.icsuid;
  }

  participantForMe(): EventParticipant | null {
    const isMe = ({ email }: EventParticipant) => new Contact({ email }).isMe(this.accountId);
    return this.participants?.find(isMe) ?? null;
  }

  /** "Invitation: Lunch @ Tue Mar 5" is just "Lunch"; "Drinks @ Joe's" keeps its place. */
  displayTitle(): string {
    const title = (this.title ?? '').replace(/.*Invitation: /, '');
    const [name, when] = title.split(' @ ');
    return when && hub().DateUtils.containsDate(when) ? name! : title;
  }
}
