import type { Account } from '../flux/models/account';
import type { Calendar } from '../flux/models/calendar';

/** As in the list beside the week. The database gives them in an order of its own, which changes. */
export function inOrderOf(
  accounts: readonly Account[],
  calendars: readonly Calendar[],
): readonly Calendar[] {
  const placeOf = ({ accountId }: Calendar) => accounts.findIndex(({ id }) => id === accountId);
  return [...calendars].sort(
    (one, other) =>
      placeOf(one) - placeOf(other) ||
      (one.order ?? 0) - (other.order ?? 0) ||
      one.name.localeCompare(other.name),
  );
}

/** What colleagues share comes last, and before that what can only be read. */
export function ownFirst(calendars: readonly Calendar[]): readonly Calendar[] {
  const placeOf = ({ isOthers, readOnly }: Calendar) => (isOthers ? 2 : 0) + (readOnly ? 1 : 0);
  return [...calendars].sort((one, other) => placeOf(one) - placeOf(other));
}
