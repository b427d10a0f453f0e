import { Actions } from '../flux/actions';
import type { Message } from '../flux/models/message';
import { Thread } from '../flux/models/thread';
import { CategoryStore } from '../flux/stores/category-store';
import { DatabaseStore } from '../flux/stores/database-store';
import { ChangeMailTask } from '../flux/tasks/change-mail-task';
import { hub } from '../global/hub';
import { isServerOwnedRule, serverRuleSince } from '../sieve/publish-status';
import { WorkInSlices } from '../utils/work-in-slices';
import { holdsFor } from './condition-templates';
import type { MailRule, RuleAction } from './mail-rule';
import { MailRulesActions } from './rule-actions';

interface ProcessingOptions {
  /** The mail is not new: the person wants the rules applied to what is there. */
  readonly forReprocessing?: boolean;
}

/** Mail that arrives there has been sorted already. */
const SORTED_OUT = ['spam', 'trash'];

const isForward = ({ templateKey }: RuleAction) => templateKey === 'forward';
const isStop = ({ templateKey }: RuleAction) => templateKey === 'stopProcessing';

/** Carries out the person's rules. */
class RulesProcessor {
  private readonly work = new WorkInSlices();
  private lastCall: Promise<void> = Promise.resolve();

  /** Never fails: a rule that cannot be carried out is switched off. */
  processMessages(
    messages: readonly Message[],
    { forReprocessing = false }: ProcessingOptions = {},
  ): Promise<void> {
    const tested = messages.filter(
      ({ draft, folder }) => !draft && !SORTED_OUT.includes(folder?.role),
    );
    if (tested.length === 0) return Promise.resolve();
    // One call after the other: a rule that the first switches off must not hold up the next ones.
    this.lastCall = this.lastCall
      .then(() => new Promise<void>(resolve => CategoryStore.onceFoldersAreKnown(resolve)))
      .then(() => this.process(tested, forReprocessing));
    return this.lastCall;
  }

  private async process(messages: readonly Message[], forReprocessing: boolean): Promise<void> {
    const stopped = new Set<string>();
    for (const rule of hub().MailRulesStore.rules()) {
      if (rule.disabled) continue;
      const stops = rule.actions.some(isStop);
      const isDue = dueHere(rule, forReprocessing);
      const left = messages.filter(({ id }) => !stopped.has(id));
      // The server does not tell whom it has stopped for: that has to be found out here again.
      const tested = stops && !forReprocessing ? left : left.filter(isDue);
      try {
        const matching = await this.matching(rule, tested);
        if (stops) for (const { id } of matching) stopped.add(id);
        await this.apply(rule, matching.filter(isDue), forReprocessing);
      } catch (error) {
        Actions.disableMailRule(rule.id, String(error));
      }
    }
  }

  private async matching(rule: MailRule, messages: readonly Message[]): Promise<Message[]> {
    const matching: Message[] = [];
    for (const message of messages) {
      if (message.accountId !== rule.accountId) continue;
      await this.work.pause();
      if (await matches(rule, message)) matching.push(message);
    }
    return matching;
  }

  /** Once for each conversation; only forwarding is about single messages. */
  private async apply(
    rule: MailRule,
    messages: readonly Message[],
    forReprocessing: boolean,
  ): Promise<void> {
    const actions = rule.actions.filter(action => !forReprocessing || !isForward(action));
    const handled = new Set<string>();
    for (const message of messages) {
      const { threadId } = message;
      const due = handled.has(threadId) ? actions.filter(isForward) : actions;
      handled.add(threadId);
      if (due.length === 0) continue;
      const thread = await DatabaseStore.find<Thread>(Thread, threadId);
      if (!thread) {
        console.warn(`Cannot find thread ${threadId} to process mail rules.`);
        continue;
      }
      try {
        perform(due, message, thread);
      } catch (error) {
        Actions.disableMailRule(rule.id, String(error));
      }
    }
  }
}

export const MailRulesProcessor = new RulesProcessor();

/** Which messages the mail server has left to us. */
function dueHere(rule: MailRule, forReprocessing: boolean): (message: Message) => boolean {
  if (!isServerOwnedRule(rule.id)) return () => true;
  // Nobody minds if a message is moved twice.
  if (rule.actions.some(isForward)) return () => false;
  if (forReprocessing) return () => true;
  const since = serverRuleSince(rule.accountId, rule.id);
  return ({ date }) => date?.getTime() < since;
}

async function matches(rule: MailRule, message: Message): Promise<boolean> {
  const needsAll = rule.conditionMode === 'all';
  for (const condition of rule.conditions) {
    if ((await holdsFor(condition, message)) !== needsAll) return !needsAll;
  }
  return needsAll;
}

/** All or nothing, but for what has been forwarded already. */
function perform(actions: readonly RuleAction[], message: Message, thread: Thread): void {
  const outcomes = actions.map(({ templateKey, value }) => {
    if (!Object.hasOwn(MailRulesActions, templateKey)) {
      throw new Error(`${templateKey} is not a supported action.`);
    }
    return MailRulesActions[templateKey]!(thread, value, message);
  });
  const failure = outcomes.find(outcome => outcome instanceof Error);
  if (failure) throw failure;
  const tasks = outcomes.filter(outcome => outcome instanceof ChangeMailTask);
  for (const task of tasks) task.canBeUndone = false;
  Actions.queueTasks(tasks);
}
