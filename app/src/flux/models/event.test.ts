/*
 * Checks how an event takes the invitation wording off its title, finds the user among its
 * participants and loses unstored fields when cloned. The hub must be installed first, as
 * displayTitle asks it whether a text contains a date.
 */
import { describe, expect, it } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { Account } from './account';
import { Event } from './event';

installHubForAccounts([new Account({ id: 'a1', emailAddress: 'ann@example.org' })]);

describe('Event', () => {
  // The title is cut at " @ " only when a date follows: "Joe's" holds none, so that title stays
  // whole.
  it.each([
    ['Invitation: Lunch @ Tue Mar 5, 2024 1pm - 2pm (ann@example.org)', 'Lunch'],
    ['Updated Invitation: Lunch @ Weekly from 1pm', 'Lunch'],
    ["Drinks @ Joe's", "Drinks @ Joe's"],
    ['Lunch', 'Lunch'],
  ])('shows the title %j as %j', (title, shown) => {
    const event = new Event();
    event.title = title;
    expect(event.displayTitle()).toBe(shown);
  });

  it('finds the user among its participants', () => {
    const event = new Event();
    expect(event.participantForMe()).toBeNull();
    event.participants = [{ email: 'bob@example.org' }, { email: 'ANN@example.org' }];
    expect(event.participantForMe()).toBe(event.participants[1]);
  });

  it('keeps what was only read from its text out of its JSON', () => {
    // The status is compared exactly, so "cancelled" in lower case does not count.
    const event = new Event({ id: 'e1', recurrenceId: '20240305', status: 'cancelled' });
    event.title = 'Lunch';
    expect(event.clone().title).toBeUndefined();
    expect([event.isRecurrenceException(), event.isCancelled()]).toEqual([true, false]);
  });
});
