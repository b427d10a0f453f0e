import { stableStringify } from './stable-text';

/** A list of records that have ids, or a map from ids to anything. */
type Records = readonly { readonly id: string }[] | Readonly<Record<string, unknown>>;

/**
 * Brings together what was changed on two devices since they last agreed. A record that both have changed stays
 * as it is here, and whole: half a rule of each could do what nobody wants. What one has changed is not
 * deleted by the other.
 *
 * @param agreed none when that is not known: then the records of both stay
 */
export function mergeById<R extends Records>(agreed: R | null | undefined, here: R, there: R): R {
  const [before, own, other] = [agreed, here, there].map(recordsOf);
  const merged = new Map<string, unknown>();
  for (const id of orderOf(before!, own!, other!)) {
    const [known, mine, theirs] = [before!, own!, other!].map(records => records.get(id));
    const isUnchanged = stableStringify(mine) === stableStringify(known);
    const areTheirsUnchanged = stableStringify(theirs) === stableStringify(known);
    const kept = isUnchanged
      ? theirs
      : areTheirsUnchanged
        ? mine
        : mine === undefined
          ? theirs
          : mine;
    if (kept !== undefined) merged.set(id, kept);
  }
  return (Array.isArray(here) ? [...merged.values()] : Object.fromEntries(merged)) as R;
}

function recordsOf(records: Records | null | undefined): Map<string, unknown> {
  if (Array.isArray(records)) return new Map(records.map(record => [record.id, record]));
  return new Map(Object.entries(records ?? {}));
}

type Ordered = ReadonlyMap<string, unknown>;

/** That of the device which has changed it. What only the other one has follows on its neighbour there. */
function orderOf(before: Ordered, own: Ordered, other: Ordered): readonly string[] {
  const inBoth = (records: Ordered, others: Ordered) =>
    [...records.keys()].filter(id => others.has(id));
  const isOrderedHere = `${inBoth(own, before)}` !== `${inBoth(before, own)}`;
  const [first, second] = isOrderedHere ? [own, other] : [other, own];
  const order = [...first.keys()];
  let neighbour = -1;
  for (const id of second.keys()) {
    const place = order.indexOf(id);
    if (place < 0) order.splice(neighbour + 1, 0, id);
    neighbour = place < 0 ? neighbour + 1 : place;
  }
  return order;
}
