import { Account } from '../flux/models/account';
import type { Category } from '../flux/models/category';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import type { MailRule } from '../mail-rules/mail-rule';
import { isBrowser } from '../platform/current-platform';
import {
  compileRulesToSieve,
  ruleAtLine,
  SCRIPT_WITHOUT_RULES,
  type CompileContext,
  type CompiledRules,
} from './compile-rules';
import { filterServerFor, type FilterServer, type FilterServerState } from './filter-server';
import { noteForwardMarks } from './forward-marks';
import { NoFilterServer } from './no-filter-server';
import { notePublishedScript } from './published-script';
import {
  changeStatus,
  forgetServerRules,
  keepServerRules,
  lastPublished,
  noteLapse,
  sieveStatusForAccount,
} from './publish-status';
import { isSameScript } from './quenby-script';

/** The first fault that a server finds in our script. */
const REFUSED_LINE = /rejected the generated rules.*?\bline (\d+)/s;
const REPLACED = 'the mail server has the rules of another computer';

interface KnownState extends FilterServerState {
  readonly host: string | undefined;
}

/** What each server has said or been given. */
const knownStates = new Map<string, KnownState>();
const waitingForFolders = new Set<string>();
/** Accounts whose server has the rules of somebody else, who may take them away. */
const placesTaken = new Set<string>();

/** The next publication asks the server again: another computer may have given it other rules. */
export function doubtServerState(accountId: string): void {
  knownStates.delete(accountId);
}

/** Whether the server has told which rules it has; else the next publication asks it. */
export function hasTold(accountId: string): boolean {
  return knownStates.has(accountId);
}

/** Whether the account's rules run here because its server has others. */
export function isPlaceTaken(accountId: string): boolean {
  return placesTaken.has(accountId);
}

/** Whether the account's rules have waited for its folders, and need no longer do so. */
export function canGoOn(accountId: string): boolean {
  return waitingForFolders.has(accountId) && CategoryStore.categories(accountId).length > 0;
}

/**
 * Brings the mail server of an account up to date with its rules. Never fails: what went wrong stands
 * in the account's status. Resolves with whether it is worth another try.
 */
export async function publishRules(
  accountId: string,
  rules: readonly MailRule[],
): Promise<boolean> {
  const account = AccountStore.accountForId(accountId);
  if (!account || (rules.length === 0 && lastPublished(accountId) === null)) return false;
  // The engine finds out when the server takes the password again. Each refused login counts, whoever tries it.
  if (account.syncState === Account.SYNC_STATE_AUTH_FAILED) return true;
  try {
    const server = await filterServerFor(account);
    const state = await stateOf(account, server);
    await publishAccepted(account, rules, server, state);
    return false;
  } catch (error) {
    if (error instanceof NoFilterServer) return false;
    knownStates.delete(accountId);
    const { message } = error as Error;
    // Said once, however often it is tried.
    if (sieveStatusForAccount(accountId)?.lastError !== message) {
      console.warn(`[sieve] publish failed for ${accountId}: ${message}`);
    }
    changeStatus(accountId, { published: false, lastError: message });
    // It would refuse again, and in the end lock out whoever comes with an old password.
    return !message.includes('Server refused: NO');
  }
}

/** One rule that the server refuses must not keep all others as they were. */
async function publishAccepted(
  account: Account,
  rules: readonly MailRule[],
  server: FilterServer,
  state: KnownState,
): Promise<void> {
  const refused = new Set<string>();
  for (;;) {
    const compiled = compile(account, rules, { capabilities: state.capabilities, refused });
    if (!compiled) return;
    try {
      return await bringUpToDate(account, server, state, compiled);
    } catch (error) {
      const [, line] = REFUSED_LINE.exec((error as Error).message) ?? [];
      const ruleId = line && ruleAtLine(compiled, Number(line));
      if (!ruleId) throw error;
      refused.add(ruleId);
    }
  }
}

async function stateOf(account: Account, server: FilterServer): Promise<KnownState> {
  const host = account.settings.imap_host;
  const known = knownStates.get(account.id);
  // The account may have been removed, and its rules with it, before the person added it again.
  const isPublished = lastPublished(account.id) !== null;
  // The hosted service answers at once, and may have lost our script.
  const isKnown = known !== undefined && known.host === host && !known.rulesOf;
  if (isKnown && isPublished && !isBrowser()) return known;
  return noteState(account.id, { ...(await server.state()), host });
}

function noteState(accountId: string, state: KnownState): KnownState {
  knownStates.set(accountId, state);
  noteForwardMarks(accountId, state);
  return state;
}

/** Null when the rules name folders and the account's are not known yet. */
function compile(
  account: Account,
  rules: readonly MailRule[],
  server: Pick<CompileContext, 'capabilities' | 'refused'>,
): CompiledRules | null {
  const areFoldersKnown = CategoryStore.categories(account).length > 0;
  waitingForFolders.delete(account.id);
  const pathOf = (category: Category | null | undefined) => {
    if (!areFoldersKnown) waitingForFolders.add(account.id);
    return category?.path ?? null;
  };
  const compiled = compileRulesToSieve(rules, {
    ...server,
    resolveFolderPath: id => pathOf(CategoryStore.byId(account, id)),
    resolveRolePath: role => pathOf(CategoryStore.getCategoryByRole(account, role)),
  });
  return waitingForFolders.has(account.id) ? null : compiled;
}

async function bringUpToDate(
  { id }: Account,
  server: FilterServer,
  state: KnownState,
  { script, serverRuleIds, localRules }: CompiledRules,
): Promise<void> {
  const localReasons = new Map(localRules.map(rule => [rule.id, rule.reason]));
  const published = lastPublished(id);
  const running = state.runsQuenbyScript ? (state.quenbyScript ?? published) : null;
  // Another computer from which the account was removed has left nothing that ours could take away.
  const isReplaced = running !== null && !isSameScript(running, SCRIPT_WITHOUT_RULES);
  if (!isSameScript(running, published)) {
    forgetServerRules(id);
    if (!isReplaced && published !== null) noteLapse(id);
  }
  const { rulesOf } = state;
  placesTaken.delete(id);
  if (isReplaced && (rulesOf || published === script) && !isSameScript(running, script)) {
    // Two computers would otherwise take turns in writing over each other, and two people end each other's rules.
    const reason = rulesOf ? `the mail server has the rules of ${rulesOf}` : REPLACED;
    for (const ruleId of serverRuleIds) localReasons.set(ruleId, reason);
    placesTaken.add(id);
    forgetServerRules(id);
    changeStatus(id, { localReasons, published: false, lastError: null });
    return;
  }
  changeStatus(id, { localReasons });
  if (!isSameScript(running, script)) {
    await server.publish(script);
    const isActive = !state.activeScript || isSameScript(state.activeScript, running);
    const activeScript = isActive ? script : state.activeScript;
    noteState(id, { ...state, activeScript, runsQuenbyScript: true, quenbyScript: script });
    const rest = localRules.length > 0 ? ` (${localRules.length} stay local)` : '';
    console.log(`[sieve] published ${serverRuleIds.length} rule(s) for ${id}${rest}`);
  }
  keepServerRules(id, serverRuleIds);
  notePublishedScript(id, script);
  changeStatus(id, { published: true, lastError: null });
}
