import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';

const attributes = {
  ...Model.attributes,
  calendarId: Attributes.String({ modelKey: 'calendarId', jsonKey: 'cid', queryable: true }),
  icsuid: Attributes.String({ modelKey: 'icsuid', queryable: true }),
  /** An iCalendar to-do. */
  ics: Attributes.String({ modelKey: 'ics' }),
  etag: Attributes.String({ modelKey: 'etag', queryable: true }),
  href: Attributes.String({ modelKey: 'href' }),
  title: Attributes.String({ modelKey: 'title' }),
  /** Seconds since 1970; 0 or missing for a task without a date. */
  due: Attributes.Number({ modelKey: 'due', queryable: true }),
  completed: Attributes.Boolean({ modelKey: 'completed', queryable: true }),
};

export interface Todo extends MembersOf<typeof attributes> {}

/** A task of the user, kept in one of the calendars. */
export class Todo extends Model {
  static override attributes = attributes;
}
