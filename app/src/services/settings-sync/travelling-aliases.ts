import { Actions } from '../../flux/actions';
import type { Account } from '../../flux/models/account';
import { isSetUpByService } from '../hosted-mailboxes/is-kestova-hosted';
import { identityOfSync } from './sync-identity';

/** An alias on its way: accounts have other ids on each computer. */
export interface TravellingAlias {
  /** The account's address in lower case, and the alias behind a space. */
  readonly id: string;
  readonly isDefault?: true;
}

interface AccountRecord extends Pick<Account, 'settings'> {
  readonly id: string;
  readonly emailAddress: string;
  readonly aliases?: readonly string[];
  readonly defaultAlias?: string | null;
}

/** What the person had when it was looked up last. */
interface KnownAliases {
  /** Somebody else may have signed in since, who must not write in their name. */
  readonly person: string;
  /** Also those of accounts that are on other devices only. */
  readonly aliases: readonly TravellingAlias[];
  /** The addresses of the accounts that were here. */
  readonly here: readonly string[];
}

const SETTING = 'aliasesOfPerson';

/** Undefined where the person has never had any, or has just signed out. */
export function readAliases(): readonly TravellingAlias[] | undefined {
  if (!identityOfSync()?.person) return undefined;
  const known = knownAliases();
  // An account that has come since has none yet, which does not mean that the person has deleted them.
  if (known) {
    for (const account of accountsHere()) {
      if (!known.here.includes(addressOf(account)))
        give(account, [...of(account), ...known.aliases]);
    }
  }
  const accounts = accountsHere();
  const here = accounts.map(addressOf);
  const elsewhere = known?.aliases.filter(
    ({ id }) => !here.some(address => isAliasOf(address, id)),
  );
  const aliases = [...accounts.flatMap(of), ...(elsewhere ?? [])];
  if (!known && aliases.length === 0) return undefined;
  keep(aliases);
  return aliases;
}

export function writeAliases(aliases: readonly TravellingAlias[]): void {
  for (const account of accountsHere()) give(account, aliases);
  keep(aliases);
}

/** Whoever is new at the service gets a mailbox as their colleague had it here. Accounts set up by hand are nobody's. */
export function forgetAliasesOfAnother(): void {
  for (const account of accountsHere()) if (isSetUpByService(account)) give(account, []);
}

/** The account's own among them become all that it has. */
function give(account: AccountRecord, all: readonly TravellingAlias[]): void {
  const address = addressOf(account);
  const own = all.filter(({ id }) => isAliasOf(address, id));
  const textOf = ({ id }: TravellingAlias) => id.slice(address.length + 1);
  const aliases = [...new Set(own.map(textOf))];
  const chosen = own.find(({ isDefault }) => isDefault);
  const defaultAlias = chosen ? textOf(chosen) : null;
  const former = account.aliases ?? [];
  const isSame = `${aliases}` === `${former}` && defaultAlias === (account.defaultAlias ?? null);
  if (!isSame) Actions.updateAccount(account.id, { aliases, defaultAlias });
}

function of({ aliases = [], defaultAlias, ...account }: AccountRecord): TravellingAlias[] {
  return [...new Set(aliases)].map(alias => ({
    id: `${addressOf(account)} ${alias}`,
    ...(alias === defaultAlias && { isDefault: true }),
  }));
}

const isAliasOf = (address: string, id: string) => id.startsWith(`${address} `);

const addressOf = ({ emailAddress }: Pick<AccountRecord, 'emailAddress'>) =>
  emailAddress.toLowerCase();

const accountsHere = (): readonly AccountRecord[] => AppEnv.config.get('accounts') ?? [];

function knownAliases(): KnownAliases | undefined {
  const known: KnownAliases | undefined = AppEnv.config.get(SETTING);
  return known?.person === identityOfSync()?.person ? known : undefined;
}

function keep(aliases: readonly TravellingAlias[]): void {
  const known = { person: identityOfSync()?.person, aliases, here: accountsHere().map(addressOf) };
  if (JSON.stringify(known) !== JSON.stringify(AppEnv.config.get(SETTING))) {
    AppEnv.config.set(SETTING, known);
  }
}
