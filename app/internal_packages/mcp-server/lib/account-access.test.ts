/*
 * Follows the access map through several switches, each starting from the map that the last one
 * returned, to show what a first switch writes down and what later ones keep.
 */
import { expect, it } from 'vitest';
import { isAccessible, withAccountSwitched, withFolderSwitched } from './account-access';

const all = ['a', 'b'];
const inbox = { accountId: 'a', folderId: 'inbox' };

it('leaves the other accounts open when one is closed for the first time', () => {
  // An empty map leaves every account open, so closing one has to write down the other as open.
  const closed = withAccountSwitched({}, 'a', all);
  expect(closed).toEqual({ a: { enabled: false }, b: { enabled: true } });
  expect(['a', 'b', 'new'].map(id => isAccessible(closed, id))).toEqual([false, true, false]);
  expect(isAccessible(withAccountSwitched(closed, 'new', all), 'new')).toBe(true);
});

it('keeps what is excluded while its account is closed', () => {
  const excluded = withFolderSwitched({}, inbox, all);
  const a = { enabled: true, excludedFolderIds: ['inbox'] };
  expect(excluded).toEqual({ a, b: { enabled: true } });
  const again = withAccountSwitched(withAccountSwitched(excluded, 'a', all), 'a', all);
  expect(again).toEqual(excluded);
  // The second switch of the same folder takes it out again and leaves an empty list.
  expect(withFolderSwitched(again, inbox, all).a!.excludedFolderIds).toEqual([]);
});
