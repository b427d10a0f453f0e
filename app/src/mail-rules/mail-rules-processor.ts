import { Actions } from '../flux/actions';
import { Folder } from '../flux/models/folder';
import { Message } from '../flux/models/message';
import { Thread } from '../flux/models/thread';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { DatabaseStore } from '../flux/stores/database-store';
import { ChangeFolderTask } from '../flux/tasks/change-folder-task';
import { ChangeMailTask } from '../flux/tasks/change-mail-task';
import { hub } from '../global/hub';
import { tellsOfForward } from '../sieve/forward-marks';
import { isServerOwnedRule, serverRuleSince, takeLapse } from '../sieve/publish-status';
import { meetsRuleKeyword } from '../utils/rule-keywords';
import { untilItSucceeds } from '../utils/until-it-succeeds';
import { WorkInSlices } from '../utils/work-in-slices';
import { messagesMeeting } from './condition-templates';
import { LeftToServer, type LeftMail } from './left-to-server';
import type { MailRule, RuleAction } from './mail-rule';
import { MailRulesActions } from './rule-actions';
import { asksForHeaders } from './rule-headers';
import { isUnclearStop } from './unclear-stop';

interface ProcessingOptions {
  /** The mail is not new: the person wants the rules applied to what is there. */
  readonly forReprocessing?: boolean;
  /** It has been new for a while, and lies elsewhere by now: it stays there, and who waits for it still gets it. */
  readonly hasMoved?: boolean;
}

/** Of messages that are looked at without a pause. */
const PIECE_SIZE = 200;
/** A long text takes some milliseconds to read. */
const TEXTS_AT_ONCE = 5;
/** The folder by conversation. */
const movedByRules = new Map<string, string>();
/**
 * By conversation, where the next rule finds it if that is not the folder of its message. By message for those that
 * a mail server has thrown away.
 */
type Places = Map<string, Folder>;
/** Actions that name a folder or label. */
const FILES_INTO: readonly (string | undefined)[] = ['changeFolder', 'applyLabel', 'moveToLabel'];
/** All other mail waits to be sorted. */
const LONGEST_LOOK_FOR_FOLDERS = 15_000;
const isForward = ({ templateKey }: RuleAction) => templateKey === 'forward';
const isStop = ({ templateKey }: RuleAction) => templateKey === 'stopProcessing';
const isInTrash = ({ folder }: Message) => folder?.role === 'trash';

/** Carries out the person's rules. */
class RulesProcessor {
  /** Called before new mail is sorted. Resolves when it is known what the mail servers have done with it. */
  beforeNews: (accountIds: readonly string[]) => Promise<void> = () => Promise.resolve();
  private readonly work = new WorkInSlices();
  private lastCall: Promise<void> = Promise.resolve();
  private readonly news: Message[] = [];

  /** Never fails: a rule that cannot be carried out is switched off. */
  processMessages(
    messages: readonly Message[],
    { forReprocessing = false, hasMoved = false }: ProcessingOptions = {},
  ): Promise<void> {
    const mayBeSorted = (message: Message) =>
      !isInTrash(message) || hasMoved || (!forReprocessing && throwingRules(message).length > 0);
    const tested = messages.filter(
      message => !message.draft && message.folder?.role !== 'spam' && mayBeSorted(message),
    );
    if (tested.length === 0) return Promise.resolve();
    // New mail is looked at together with what arrives before its turn.
    const waiting = forReprocessing || hasMoved ? [] : this.news;
    waiting.push(...tested);
    // One call after the other: a rule that the first switches off must not hold up the next ones.
    this.lastCall = this.lastCall
      .then(() => (forReprocessing ? undefined : this.beforeNews(accountsOf(waiting))))
      // Then what was known before holds.
      .catch(error => AppEnv.reportError(error))
      .then(() =>
        waiting === this.news
          ? this.processNews(waiting.splice(0))
          : this.process(waiting.splice(0), { forReprocessing, hasMoved }),
      )
      // Whatever it was, the mail that comes next has to be sorted.
      .catch(error => AppEnv.reportError(error));
    return this.lastCall;
  }

  /** The mail servers have been asked. What they turn out not to have sorted since the last time is sorted here. */
  serversWereAsked(accountIds: readonly string[]): void {
    this.lastCall = this.lastCall
      .then(() => this.catchUp(accountIds))
      .catch(error => AppEnv.reportError(error));
  }

  private async catchUp(accountIds: readonly string[]): Promise<void> {
    const lapsed = new Set(accountIds.filter(takeLapse));
    const rules = hub().MailRulesStore.rules();
    const left: { readonly rule: MailRule; readonly mail: LeftMail }[] = [];
    const places: Places = new Map();
    // Where mail lies counts before the first rule moves it: the last one that does decides.
    for (const rule of rules.filter(({ accountId }) => accountIds.includes(accountId))) {
      left.push({ rule, mail: await LeftToServer.take(rule) });
    }
    for (const { rule, mail } of left) {
      const { all, untouched } = mail;
      if (rule.disabled || (isServerOwnedRule(rule.id) && !lapsed.has(rule.accountId))) continue;
      const forwards = rule.actions.filter(isForward);
      const others = rule.actions.filter(action => !isForward(action));
      try {
        const matching = asksForHeaders(rule) ? all : await this.matching(rule, all);
        await apply(forwards, rule.accountId, matching.filter(tellsOfForward), places);
        await apply(
          others,
          rule.accountId,
          matching.filter(message => untouched.has(message)),
          places,
        );
      } catch (error) {
        Actions.disableMailRule(rule.id, String(error));
      }
    }
  }

  /** While it waited, the person or another of their devices may have filed some of it. */
  private async processNews(arrived: readonly Message[]): Promise<void> {
    const news = await this.withoutTrash(arrived);
    if (news.length === 0) return;
    const id = news.map(each => each.id);
    const stored = await untilItSucceeds(() => DatabaseStore.findAll(Message, { id }));
    const folders = new Map(stored.map(({ id, folder }) => [id, folder]));
    const hasMoved = ({ id, threadId, folder }: Message) => {
      const now = folders.get(id);
      if (!now || !folder || now.id === folder.id) return false;
      // A rule has taken it along with its conversation, and others may still hold for it.
      return movedByRules.get(threadId) !== now.id;
    };
    const moved = news.filter(hasMoved);
    const others = news.filter(message => !hasMoved(message));
    const places: Places = new Map();
    for (const { id, threadId, folder } of others) {
      const now = folders.get(id);
      if (now && folder && now.id !== folder.id) places.set(threadId, now);
    }
    await this.process(others, { forReprocessing: false, hasMoved: false }, places);
    // What somebody has thrown away may still have to be forwarded.
    const waitedFor = moved.filter(({ id }) => folders.get(id)!.role !== 'spam');
    await this.process(waitedFor, { forReprocessing: false, hasMoved: true });
  }

  /**
   * What arrives in the trash has been sorted, unless one of the person's rules has thrown it away on the mail server.
   * Then the rules here may still hold for it.
   */
  private async withoutTrash(news: readonly Message[]): Promise<readonly Message[]> {
    const inTrash = news.filter(isInTrash);
    const thrownAway = new Set<Message>();
    for (const rule of new Set(inTrash.flatMap(throwingRules))) {
      const since = serverRuleSince(rule.accountId, rule.id);
      // What is wrong with the rule shows when its turn comes.
      const matching = await this.matching(rule, inTrash).catch(() => []);
      for (const message of matching) {
        if (message.date?.getTime() >= since && !isReadByPerson(message)) thrownAway.add(message);
      }
    }
    return news.filter(message => !isInTrash(message) || thrownAway.has(message));
  }

  private async process(
    messages: readonly Message[],
    { forReprocessing, hasMoved }: Required<ProcessingOptions>,
    places: Places = new Map(),
  ): Promise<void> {
    if (messages.length === 0) return;
    if (forReprocessing) {
      // What the person wants to have sorted is the inbox, whichever message of a conversation a rule holds for.
      for (const { accountId, threadId } of messages) {
        const inbox = CategoryStore.getInboxCategory(accountId);
        if (inbox instanceof Folder) places.set(threadId, inbox);
      }
    }
    const isWanted = (action: RuleAction) => (isForward(action) ? !forReprocessing : !hasMoved);
    const stopped = new Set<string>();
    for (const rule of hub().MailRulesStore.rules()) {
      if (rule.disabled) continue;
      const isDue = dueHere(rule, forReprocessing);
      try {
        // The server does not tell whom it has stopped for: that has to be found out here again.
        const matching = await this.matching(
          rule,
          messages.filter(({ id }) => !stopped.has(id)),
        );
        const mayBeStopped =
          forReprocessing && isUnclearStop(rule)
            ? messages.filter(({ accountId }) => accountId === rule.accountId)
            : matching;
        if (rule.actions.some(isStop)) for (const { id } of mayBeStopped) stopped.add(id);
        if (!forReprocessing) {
          LeftToServer.note(
            rule,
            // What lies in the trash shows that the server has done it.
            matching.filter(message => !isDue(message) && (hasMoved || !isInTrash(message))),
            { hasMoved },
          );
        }
        await apply(rule.actions.filter(isWanted), rule.accountId, matching.filter(isDue), places);
      } catch (error) {
        Actions.disableMailRule(rule.id, String(error));
      }
    }
  }

  private async matching(rule: MailRule, messages: readonly Message[]): Promise<Message[]> {
    const own = messages.filter(({ accountId }) => accountId === rule.accountId);
    const matching: Message[] = [];
    const readsTexts = rule.conditions.some(({ templateKey }) => templateKey === 'body');
    const size = readsTexts ? TEXTS_AT_ONCE : PIECE_SIZE;
    for (let start = 0; start < own.length; start += size) {
      await this.work.pause();
      matching.push(...(await messagesMatching(rule, own.slice(start, start + size))));
    }
    return matching;
  }
}

export const MailRulesProcessor = new RulesProcessor();

/** By which the mail server throws away mail of the same account. */
function throwingRules({ accountId }: Message): readonly MailRule[] {
  const trash = CategoryStore.getTrashCategory(accountId);
  const throwsAway = ({ templateKey, value }: RuleAction) =>
    templateKey === 'moveToTrash' || (templateKey === 'changeFolder' && value === trash?.id);
  return hub()
    .MailRulesStore.rulesForAccountId(accountId)
    .filter(rule => !rule.disabled && isServerOwnedRule(rule.id) && rule.actions.some(throwsAway));
}

/** Which messages the mail server has left to us. */
function dueHere(rule: MailRule, forReprocessing: boolean): (message: Message) => boolean {
  if (!isServerOwnedRule(rule.id)) return () => true;
  // Nobody minds if a message is moved twice.
  const forwards = rule.actions.some(isForward);
  if (forReprocessing) return () => !forwards;
  const since = serverRuleSince(rule.accountId, rule.id);
  return message => message.date?.getTime() < since && (!forwards || tellsOfForward(message));
}

/** Another computer may have sorted it, and the person has thrown it away since. */
function isReadByPerson({ accountId, unread }: Message): boolean {
  const rules = hub().MailRulesStore.rulesForAccountId(accountId);
  const marksAsRead = ({ disabled, actions }: MailRule) =>
    !disabled && actions.some(({ templateKey }) => templateKey === 'markAsRead');
  return unread === false && !rules.some(marksAsRead);
}

function accountsOf(messages: readonly Message[]): string[] {
  return [...new Set(messages.map(({ accountId }) => accountId))];
}

/**
 * An account without a single folder has not been read yet, and a rule would not find its own. Another device may have
 * made both a moment ago: rules are here at once, folders with the next look at all of them.
 */
async function foldersAreKnown(accountId: string, actions: readonly RuleAction[]): Promise<void> {
  const categories = () => CategoryStore.categories(accountId);
  await untilFolders(accountId, () => categories().length > 0);
  const wanted = actions.flatMap(({ templateKey, value }) =>
    FILES_INTO.includes(templateKey) && value ? [value] : [],
  );
  const areThere = () =>
    wanted.every(value => categories().some(({ id, role }) => id === value || role === value));
  if (areThere()) return;
  AppEnv.drovanBridge.sendSyncMailNow();
  await untilFolders(accountId, areThere, LONGEST_LOOK_FOR_FOLDERS);
}

function untilFolders(
  accountId: string,
  areThere: () => boolean,
  patience?: number,
): Promise<void> {
  const isOver = () => areThere() || !AccountStore.accountForId(accountId);
  if (isOver()) return Promise.resolve();
  return new Promise(resolve => {
    const end = () => {
      clearTimeout(timer);
      for (const stop of listening) stop();
      resolve();
    };
    const timer = patience === undefined ? undefined : setTimeout(end, patience);
    const listening = [CategoryStore, AccountStore].map(store =>
      store.listen(() => {
        if (isOver()) end();
      }),
    );
  });
}

async function messagesMatching(
  rule: MailRule,
  messages: readonly Message[],
): Promise<readonly Message[]> {
  const found = await messagesFound(rule, messages);
  if (!asksForHeaders(rule)) return found;
  const keyword = meetsRuleKeyword(rule);
  return messages.filter(each => found.includes(each) || each.metRules?.includes(keyword));
}

/** By what can be read here. */
async function messagesFound(
  { conditionMode, conditions }: MailRule,
  messages: readonly Message[],
): Promise<readonly Message[]> {
  const needsAll = conditionMode === 'all';
  /** For these the next condition counts. */
  let open = messages;
  for (const condition of conditions) {
    if (open.length === 0) break;
    const meeting = await messagesMeeting(condition, open);
    open = open.filter(message => meeting.has(message) === needsAll);
  }
  return needsAll ? open : messages.filter(message => !open.includes(message));
}

interface AppliedActions {
  readonly actions: readonly RuleAction[];
  readonly accountId: string;
  readonly places: Places;
  readonly areAlone: boolean;
}

/** Fails when an action does. Then nothing is done, but for what has been forwarded already. */
async function apply(
  actions: readonly RuleAction[],
  accountId: string,
  matching: readonly Message[],
  places: Places,
): Promise<void> {
  const inTrash = matching.filter(isInTrash);
  const others = matching.filter(message => !isInTrash(message));
  await applyTo(others, { actions, accountId, places, areAlone: false });
  // What else lies in the trash of its conversation was thrown away by somebody.
  await applyTo(inTrash, { actions, accountId, places, areAlone: true });
}

async function applyTo(
  matching: readonly Message[],
  { actions, accountId, places, areAlone }: AppliedActions,
): Promise<void> {
  if (matching.length === 0) return;
  await foldersAreKnown(accountId, actions);
  const threadIds = [...new Set(matching.map(({ threadId }) => threadId))];
  const threads = await untilItSucceeds(() => DatabaseStore.modelify<Thread>(Thread, threadIds));
  const found = new Set(threads.map(({ id }) => id));
  for (const id of threadIds) {
    if (!found.has(id)) console.warn(`Cannot find thread ${id} to process mail rules.`);
  }
  if (threads.length === 0) return;

  const messages = matching.filter(({ threadId }) => found.has(threadId));
  const foundIn = ({ id, threadId, folder }: Message) =>
    places.get(areAlone ? id : threadId) ?? folder;
  const outcomes = actions.flatMap(({ templateKey, value }) => {
    if (!Object.hasOwn(MailRulesActions, templateKey)) {
      throw new Error(`${templateKey} is not a supported action.`);
    }
    const mail = { accountId, messages, threads, foundIn, areAlone };
    return MailRulesActions[templateKey]!(mail, value);
  });
  const failure = outcomes.find(outcome => outcome instanceof Error);
  if (failure) throw failure;
  const tasks = outcomes.filter(outcome => outcome instanceof ChangeMailTask);
  for (const task of tasks) {
    task.canBeUndone = false;
    if (!(task instanceof ChangeFolderTask)) continue;
    for (const id of task.threadIds) movedByRules.set(id, task.folder.id);
    for (const id of [...task.threadIds, ...task.messageIds]) places.set(id, task.folder);
  }
  Actions.queueTasks(tasks);
}
