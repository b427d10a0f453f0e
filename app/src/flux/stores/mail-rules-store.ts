import { hub } from '../../global/hub';
import { QuenbyStore } from '../../global/quenby-store';
import { localized } from '../../intl';
import { ActionTemplates } from '../../mail-rules/action-templates';
import { ConditionTemplates } from '../../mail-rules/condition-templates';
import { isFiledNews } from '../../mail-rules/filed-news';
import { InboxRun, type ReprocessProgress } from '../../mail-rules/inbox-run';
import { ConditionMode, type MailRule } from '../../mail-rules/mail-rule';
import { MailRulesProcessor } from '../../mail-rules/mail-rules-processor';
import { renamedFoldersIn, withRenamedFolders } from '../../mail-rules/renamed-folders';
import { forwardsAreSafe } from '../../mail-rules/rule-actions';
import { isUnclearStop } from '../../mail-rules/unclear-stop';
import { isBrowser } from '../../platform/current-platform';
import { keptStorage } from '../../platform/kept-storage';
import { claimDeeds } from '../../services/claims';
import { debounced } from '../../utils/debounce';
import { Actions } from '../actions';
import type { Message } from '../models/message';
import { generateTempId } from '../models/utils/temporary-ids';
import { CategoryStore } from './category-store';
import type { DatabaseChangeRecord } from './database-change-record';
import { DatabaseStore } from './database-store';

const RULES = 'MailRules-V2';
/** Older mail is not new, however late it gets here: a new account brings years of it. */
const AUTO_SINCE = 'MailRules-Auto-Since';
const SAVE_DELAY_MS = 1000;

/**
 * The person's mail rules, in the order in which they are applied. The main window changes and saves
 * them, and sorts new mail by them; the others follow what it has saved.
 */
class MailRules extends QuenbyStore {
  private list: readonly MailRule[] = savedRules();
  private isSaved = true;
  /** New messages by their ids. A sync engine that starts again repeats those that are still in hand. */
  private readonly heardOf = new Set<string>();
  private readonly saveSoon = debounced(SAVE_DELAY_MS, () => this.save());
  /** By account, in the order in which the person has started them. */
  private readonly runs = new Map<string, InboxRun>();

  constructor() {
    super();
    if (!AppEnv.isMainWindow()) {
      window.addEventListener('storage', ({ key }) => {
        if (key !== RULES) return;
        this.list = savedRules();
        this.trigger();
      });
      return;
    }
    const since = firstStart();
    this.listenTo(DatabaseStore, record => {
      const renamed = withRenamedFolders(this.list, renamedFoldersIn(record));
      if (renamed !== this.list) this.replace(renamed);
      const news = newMessages(record).filter(({ message }) => !this.heardOf.has(message.id));
      for (const { message } of news) this.heardOf.add(message.id);
      const recent = news.filter(({ message }) => message.date?.getTime() > since);
      // Until the sync engine hears that this is done, it would tell the next window of the same messages.
      const report = () => Actions.mailRulesHaveRun(news.map(({ message }) => message));
      if (news.length > 0) void this.sort(recent).then(forwardsAreSafe).then(report);
    });
    this.listenTo(Actions.addMailRule, this.add);
    this.listenTo(Actions.deleteMailRule, ruleId =>
      this.replace(this.list.filter(({ id }) => id !== ruleId)),
    );
    this.listenTo(Actions.reorderMailRule, this.reorder);
    this.listenTo(Actions.updateMailRule, this.update);
    this.listenTo(Actions.disableMailRule, this.disable);
    this.listenTo(Actions.startReprocessingMailRules, this.processInbox);
    this.listenTo(Actions.stopReprocessingMailRules, accountId => {
      this.endRun(accountId);
      this.trigger();
    });
    AppEnv.onReadyToUnload(() => this.save());
    setTimeout(() => {
      startServices();
      Actions.awaitNews();
    }, 0);
  }

  rules(): readonly MailRule[] {
    return this.list;
  }

  rulesForAccountId(accountId: string): MailRule[] {
    return this.list.filter(rule => rule.accountId === accountId);
  }

  /** Those of all accounts when none is given. */
  disabledRules(accountId?: string): MailRule[] {
    const rules = accountId ? this.rulesForAccountId(accountId) : this.list;
    return rules.filter(({ disabled }) => disabled);
  }

  /** By account, for as long as its whole inbox is being processed. */
  reprocessState(): ReadonlyMap<string, ReprocessProgress> {
    return new Map([...this.runs].map(([accountId, { progress }]) => [accountId, progress]));
  }

  /** For whoever brings rules from elsewhere. */
  _replaceRulesForAccount(accountId: string, rules: readonly MailRule[]): void {
    this.replace([...this.list.filter(rule => rule.accountId !== accountId), ...rules]);
  }

  /** All come from one line of a sync engine, and so from one account. */
  private async sort(news: readonly NewMessage[]): Promise<void> {
    if (news.length === 0) return;
    const { accountId } = news[0]!.message;
    const rules = this.rulesForAccountId(accountId);
    // Leaves it to a page that has some already.
    if (isBrowser() && rules.length === 0) return;
    const deeds = new Map(news.map(each => [`sort ${each.message.id}`, each]));
    const ours = (await claimDeeds(accountId, [...deeds.keys()])).map(deed => deeds.get(deed)!);
    const isElsewhere = ({ message, hasMoved }: NewMessage) =>
      hasMoved || isFiledNews(message, rules);
    for (const hasMoved of [false, true]) {
      const messages = ours
        .filter(each => isElsewhere(each) === hasMoved)
        .map(each => each.message);
      if (messages.length > 0) await MailRulesProcessor.processMessages(messages, { hasMoved });
    }
  }

  private add(properties: Partial<MailRule>): void {
    const { accountId } = properties;
    if (!accountId) throw new Error('AddMailRule: you must provide an account id.');
    const rule = {
      id: generateTempId(),
      name: localized('Untitled Rule'),
      conditionMode: ConditionMode.All,
      conditions: [ConditionTemplates[0]!.createDefaultInstance()],
      actions: [ActionTemplates[0]!.createDefaultInstance()],
      disabled: false,
      ...properties,
      accountId,
    };
    this.replace([...this.list, rule]);
  }

  /** Among the rules of its account: those of others keep their places. */
  private reorder(ruleId: string, newIndex: number): void {
    const moved = this.ruleForId(ruleId);
    if (!moved) return;
    const ordered = this.rulesForAccountId(moved.accountId)
      .filter(rule => rule !== moved)
      .toSpliced(newIndex, 0, moved);
    this.replace(
      this.list.map(rule => (rule.accountId === moved.accountId ? ordered.shift()! : rule)),
    );
  }

  private update(ruleId: string, properties: Partial<MailRule>): void {
    if (!this.ruleForId(ruleId)) return;
    this.replace(this.list.map(rule => (rule.id === ruleId ? { ...rule, ...properties } : rule)));
  }

  /** A rule that fails could go on failing for a whole inbox, so all runs end too. */
  private disable(ruleId: string, disabledReason: string): void {
    const rule = this.ruleForId(ruleId);
    if (!rule || rule.disabled) return;
    for (const accountId of [...this.runs.keys()]) this.endRun(accountId);
    this.update(ruleId, { disabled: true, disabledReason });
  }

  private ruleForId(ruleId: string): MailRule | undefined {
    return this.list.find(({ id }) => id === ruleId);
  }

  private replace(rules: readonly MailRule[]): void {
    this.list = rules;
    this.isSaved = false;
    this.saveSoon();
    this.trigger();
  }

  private save(): void {
    if (this.isSaved) return;
    keptStorage.setItem(RULES, JSON.stringify(this.list));
    this.isSaved = true;
  }

  private async processInbox(accountId: string): Promise<void> {
    const inbox = CategoryStore.getInboxCategory(accountId);
    if (!inbox) {
      void AppEnv.showErrorDialog(
        localized(
          'Sorry, this account does not appear to have an inbox folder so this feature is disabled.',
        ),
      );
      return;
    }
    const rules = this.rulesForAccountId(accountId).filter(({ disabled }) => !disabled);
    const stop = rules.find(isUnclearStop);
    if (stop && stop !== rules.at(-1)) {
      void AppEnv.showErrorDialog({
        title: localized('Process entire inbox'),
        message: localized(
          'Rules after "%@" are left out: for older mail it is not known whether that rule stops them.',
          stop.name,
        ),
      });
    }
    this.endRun(accountId);
    const run = new InboxRun(inbox);
    this.runs.set(accountId, run);
    this.trigger();
    try {
      await run.run(() => this.trigger());
    } catch (error) {
      void AppEnv.showErrorDialog(
        localized(
          'Your mail rules could not be applied to the rest of the inbox. %@',
          (error as Error).message,
        ),
      );
    }
    if (this.runs.get(accountId) !== run) return;
    this.runs.delete(accountId);
    this.trigger();
  }

  private endRun(accountId: string): void {
    this.runs.get(accountId)?.stop();
    this.runs.delete(accountId);
  }
}

export const MailRulesStore = new MailRules();

function savedRules(): readonly MailRule[] {
  const text = keptStorage.getItem(RULES);
  if (!text) return [];
  try {
    return JSON.parse(text);
  } catch (error) {
    console.warn('Could not load saved mail rules', error);
    return [];
  }
}

/** Of the program on this computer. */
function firstStart(): number {
  const noted = Number(keptStorage.getItem(AUTO_SINCE));
  const now = Date.now();
  // The clock was wrong then, and no mail would be new until that day.
  if (noted && noted <= now) return noted;
  keptStorage.setItem(AUTO_SINCE, String(now));
  return now;
}

interface NewMessage {
  readonly message: Message;
  /** The program ended before it was sorted, and it lies elsewhere by now. */
  readonly hasMoved: boolean;
}

/** Each new message comes with everything that a rule may ask for. */
function newMessages({
  type,
  objectClass,
  objects,
  objectsRawJSON,
}: DatabaseChangeRecord): NewMessage[] {
  if (type !== 'persist' || objectClass !== 'Message') return [];
  return (objects as Message[]).flatMap((message, index) => {
    const { fullSyncComplete, hasMoved } = objectsRawJSON[index] ?? {};
    return fullSyncComplete && !message.draft ? [{ message, hasMoved: hasMoved === true }] : [];
  });
}

/** They follow this store, and so can only be reached from here when it is there. */
function startServices(): void {
  try {
    const { startMailRulesRemoteSync, startSieveRulesSync } = hub();
    startMailRulesRemoteSync();
    startSieveRulesSync();
  } catch (error) {
    console.warn('Could not start rules sync', error);
  }
  try {
    const { IdentityStore, startSettingsSync } = hub();
    const followPerson = () =>
      void startSettingsSync().catch(error => console.warn('Could not start settings sync', error));
    followPerson();
    IdentityStore.listen(followPerson);
  } catch (error) {
    console.warn('Could not start settings sync', error);
  }
}
