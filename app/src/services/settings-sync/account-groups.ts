import type { AccountGroup } from '../../flux/stores/account-group-store';

/** Accounts have other ids on each computer, but the same addresses. These are in lower case. */
export interface AccountAddresses {
  readonly addressOf: ReadonlyMap<string, string>;
  readonly idOf: ReadonlyMap<string, string>;
}

interface AccountRecord {
  readonly id?: string;
  readonly emailAddress?: string;
}

/** A group as it travels. */
export interface TravellingGroup extends Pick<AccountGroup, 'id' | 'name'> {
  readonly members: readonly string[];
  readonly color?: string;
  readonly displayStyle?: string;
}

export function accountAddresses(accounts: readonly AccountRecord[] = []): AccountAddresses {
  const addressOf = new Map<string, string>();
  const idOf = new Map<string, string>();
  for (const { id, emailAddress } of accounts) {
    if (!id || !emailAddress) continue;
    const address = emailAddress.toLowerCase();
    addressOf.set(id, address);
    if (!idOf.has(address)) idOf.set(address, id);
  }
  return { addressOf, idOf };
}

export function encodeAccountGroups(
  groups: readonly AccountGroup[],
  { addressOf }: AccountAddresses,
): TravellingGroup[] {
  return groups.map(({ id, name, accountIds = [], memberEmails = [], ...group }) => {
    const known = accountIds.flatMap(accountId => addressOf.get(accountId) ?? []);
    const elsewhere = memberEmails.map(address => address.toLowerCase());
    return { id, name, members: [...new Set([...known, ...elsewhere])], ...lookOf(group) };
  });
}

/** Members whose accounts are not here stay members. */
export function decodeAccountGroups(
  groups: readonly TravellingGroup[],
  { idOf }: AccountAddresses,
): Partial<AccountGroup>[] {
  return groups.map(({ id, name, members = [], ...group }) => {
    const addresses = members.map(address => address.toLowerCase());
    return {
      id,
      name,
      accountIds: addresses.flatMap(address => idOf.get(address) ?? []),
      memberEmails: addresses.filter(address => !idOf.has(address)),
      ...lookOf(group),
    };
  });
}

function lookOf({ color, displayStyle }: Partial<Pick<AccountGroup, 'color' | 'displayStyle'>>) {
  return { ...(color && { color }), ...(displayStyle && { displayStyle }) };
}
