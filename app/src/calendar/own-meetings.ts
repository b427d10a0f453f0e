import type { Event } from '../flux/models/event';
import { AccountStore } from '../flux/stores/account-store';
import { findEvent, withSameVersion } from '../icalendar/edited-text';
import { organizerOf } from '../icalendar/event-organizer';
import {
  concernsOthers,
  guestNews,
  newerThan,
  withOrganizer,
  type GuestNews,
} from '../icalendar/guest-news';
import { localized } from '../intl';
import { dialogBridge } from '../platform/dialog-bridge';

interface EditedMeeting {
  readonly ics: string;
  news: readonly GuestNews[];
  /** Somebody else has invited to it, and hears nothing from us. */
  readonly isUnheard: boolean;
}

/** An event's text after a change, and what its guests have to hear when the meeting is the person's own. */
export function editedMeeting(
  { accountId, ics: before }: Event,
  edit: (ics: string) => string,
): EditedMeeting {
  const account = AccountStore.accountForId(accountId);
  if (!account || !isOwn(before, accountId)) {
    const ics = withSameVersion(before, edit);
    return { ics, news: [], isUnheard: concernsOthers(before, ics) };
  }
  const edited = edit(before);
  const { emailAddress: email, name } = account;
  const after = newerThan(withOrganizer(edited, { email, name }), before);
  const news = guestNews(before, after);
  return { ics: news.length > 0 ? after : edited, news, isUnheard: false };
}

/** Another account of the person's may be the organizer: then its own calendar has the meeting. */
function isOwn(ics: string, accountId: string): boolean {
  const { event } = findEvent(ics);
  const organizer = event && organizerOf(event);
  return !organizer || AccountStore.accountForEmail(organizer)?.id === accountId;
}

/** Whether the guests shall hear of a change. Of a colleague's meeting their server tells them in any case. */
export async function askAboutGuests(canBeQuiet: boolean): Promise<'tell' | 'quietly' | 'cancel'> {
  const quietly = canBeQuiet ? [localized('Don’t Send')] : [];
  const { response } = await dialogBridge.showMessageBox({
    type: 'question',
    message: localized('Tell the guests of this change?'),
    buttons: [localized('Send'), ...quietly, localized('Cancel')],
    defaultId: 0,
    cancelId: quietly.length + 1,
  });
  if (response === 0) return 'tell';
  return response === quietly.length ? 'quietly' : 'cancel';
}

/** Whether to change somebody else's meeting where nobody hears of it. */
export async function askAboutOwnCopy(): Promise<boolean> {
  const { response } = await dialogBridge.showMessageBox({
    type: 'question',
    message: localized('Change this meeting in your calendar only?'),
    detail: localized('For everybody else it stays as it was, and nobody is told.'),
    buttons: [localized('Continue'), localized('Cancel')],
    defaultId: 0,
    cancelId: 1,
  });
  return response === 0;
}
