import type { Account } from '../flux/models/account';
import type { Category } from '../flux/models/category';
import { generateTempId } from '../flux/models/utils/temporary-ids';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { MailRulesStore } from '../flux/stores/mail-rules-store';
import type { MailRule } from '../mail-rules/mail-rule';
import { imapUtf7 } from '../utils/imap-utf7';
import { filterServerFor } from './filter-server';
import { HTTPRefusal } from './hosted-filter-server';
import { parseServerSieve, type ParsedServerRule } from './rainloop-filters';
import { publishAccountNow } from './rules-sync';

/** What has become of the filters of a webmail. */
export interface SieveImportResult {
  /** How many are rules of ours now, and gone from the webmail. */
  readonly imported: number;
  readonly skipped: readonly { readonly name: string; readonly reason: string }[];
  /** How many would not run on the server as rules of ours, and so stay what they are. */
  readonly notPublished: number;
}

/** How many filters in a script can become rules of ours. */
export function countImportable(script: string): { importable: number; total: number } {
  const filters = parseServerSieve(script);
  return { importable: filters.filter(({ supported }) => supported).length, total: filters.length };
}

const underWay = new Map<string, Promise<SieveImportResult>>();

/**
 * Takes over the filters that the person has made in a webmail. Each stays there until the server
 * carries out the rule that has come of it, so that none gets lost on the way.
 */
export function importServerRules(accountId: string): Promise<SieveImportResult> {
  // Begun twice, it would make two rules of each filter.
  const running = underWay.get(accountId);
  if (running) return running;
  const started = importNow(accountId).finally(() => underWay.delete(accountId));
  underWay.set(accountId, started);
  return started;
}

async function importNow(accountId: string): Promise<SieveImportResult> {
  const account = AccountStore.accountForId(accountId)!;
  const server = await filterServerFor(account);
  const { activeScript } = await server
    .state()
    .catch(explain(status => `Could not read server rules (HTTP ${status}).`));

  const filters = parseServerSieve(activeScript).map(filter => made(account, filter));
  // What stays in the webmail's script runs before all of ours: only the last ones keep their place.
  const lastStaying = filters.findLastIndex(({ rule, reason }) => reason && !rule.disabled);
  const skipped = filters.flatMap(({ name, reason }, index) => {
    if (reason) return [{ name, reason }];
    return index < lastStaying ? [{ name, reason: 'a filter after it has to stay' }] : [];
  });
  const taken = filters.filter(({ reason }, index) => !reason && index > lastStaying);
  if (taken.length === 0) return { imported: 0, skipped, notPublished: 0 };

  const add = taken.map(({ rule }) => rule);
  // As before: the script of the webmail comes first, and then runs ours.
  changeRules(accountId, rules => [...add, ...rules]);
  const { serverRuleIds } = await publishAccountNow(accountId);
  const runs = ({ rule }: (typeof taken)[number]) => serverRuleIds.has(rule.id);
  const lastFailed = taken.findLastIndex(each => !runs(each) && !each.rule.disabled);
  const landed = taken.filter((each, index) => index > lastFailed && runs(each));
  if (landed.length < taken.length) {
    const failed = taken.filter(each => !landed.includes(each)).map(({ rule }) => rule.id);
    changeRules(accountId, rules => rules.filter(({ id }) => !failed.includes(id)));
    await publishAccountNow(accountId);
  }
  if (landed.length > 0) {
    await server
      .removeFilters(landed.map(({ sourceId }) => sourceId))
      .catch(explain(status => `Imported, but could not remove the originals (HTTP ${status}).`));
  }
  return { imported: landed.length, skipped, notPublished: taken.length - landed.length };
}

function changeRules(accountId: string, change: (rules: MailRule[]) => MailRule[]): void {
  const rules = change(MailRulesStore.rulesForAccountId(accountId));
  MailRulesStore._replaceRulesForAccount(accountId, rules);
}

/** The rule that a filter would be, or why it cannot be one. */
function made(account: Account, filter: ParsedServerRule) {
  const { sourceId, name, disabled, conditionMode, conditions, folderPath } = filter;
  const folder = folderPath && folderAt(account, folderPath);
  const actions = filter.actions.map(action =>
    action.templateKey === 'changeFolder' && folder ? { ...action, value: folder.id } : action,
  );
  const rule: MailRule = {
    id: generateTempId(),
    accountId: account.id,
    name,
    disabled,
    conditionMode,
    conditions,
    actions,
  };
  const isHomeless = folderPath !== null && !folder;
  const reason = filter.supported
    ? isHomeless && `its folder "${folderPath}" isn't synced yet`
    : filter.reason || 'unsupported';
  return { sourceId, name, rule, reason };
}

/** Some webmails write the path as people read it, others as the mail server does. */
function folderAt(account: Account, path: string): Category | undefined {
  return CategoryStore.categories(account).find(
    category => category.path === path || imapUtf7.decode(category.path) === path,
  );
}

/** Only the hosted service answers with a number. */
const explain = (describe: (status: number) => string) => (error: unknown) => {
  throw error instanceof HTTPRefusal ? new Error(describe(error.status), { cause: error }) : error;
};
