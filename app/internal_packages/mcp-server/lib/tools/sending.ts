/*
 * Sends drafts, schedules them for later, cancels such schedules and lists them. Nothing here
 * speaks to a mail server itself: sending queues a SendDraftTask, and a schedule is SEND_LATER
 * metadata on the draft, written by saveSchedule. The tools that take a headerMessageId find the
 * draft through findDraft, which applies the access rules. Checks on what the person is doing with
 * the draft come after the last wait, and queue then checks the rights once more before it hands
 * over the task.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import {
  DatabaseStore,
  DraftStore,
  Message,
  SendActionsStore,
  SendDraftTask,
  SendSchedules,
  SyncbackMetadataTask,
} from 'quenby-exports';
import {
  allowedMessages,
  checkAccountAccess,
  idsOfAllowedAccounts,
  type AccessCategory,
} from '../mcp-access-control';
import { serializeContact } from '../mcp-serializers';
import { ToolRefusal, defineTool, refuseIf, type Validators } from '../tool-definition';
import { isoDate } from './iso-date';
import { withText } from './mail-reading';
import { queue } from './queue';

const { SEND_LATER, NOT_SCHEDULED, ended, isDue, isScheduled, scheduleOf } = SendSchedules;

/** The tools with which mail leaves, now or later. */
export function registerSendingTools(server: McpServer, z: Validators): void {
  defineTool(
    server,
    'send_draft',
    'Send an existing draft by its headerMessageId',
    { headerMessageId: z.string().describe('The headerMessageId of the draft to send') },
    'send',
    async ({ headerMessageId }) => {
      // Comes first because it can wait long for the text. The checks below then see the present
      // state.
      const draft = await findDraftWithText(headerMessageId);
      // Counts the three lists together, so a draft with nothing but bcc recipients can leave.
      if ([...draft.to, ...draft.cc, ...draft.bcc].length === 0) {
        throw new ToolRefusal(`Draft '${headerMessageId}' has no recipients`);
      }
      // From here to queue nothing is awaited, so the person cannot start to send or write between
      // the checks and the queueing.
      refuseWhileSending(headerMessageId);
      refuseWhileWriting(headerMessageId);
      // Throws when a right is gone or the account cannot sync, so the answer below is reached
      // only with the task queued. It tells of the queueing, not of a delivery.
      queue([SendDraftTask.forSending(draft, { silent: true })], 'send');
      return { sent: true, headerMessageId };
    },
  );

  defineTool(
    server,
    'schedule_send',
    'Schedule an existing draft to be sent automatically at a future date/time, equivalent to the "Send Later" composer button. The draft is sent once the scheduled time passes; use cancel_scheduled_send to undo.',
    {
      headerMessageId: z.string().describe('The headerMessageId of the draft to schedule'),
      sendAt: z.string().describe('ISO 8601 date-time in the future to send the draft at'),
      actionKey: z
        .string()
        .optional()
        .describe(
          "Optional send action key to use when the draft is sent (defaults to the account's default send action)",
        ),
    },
    'send',
    async ({ headerMessageId, sendAt, actionKey }) => {
      const expiration = isoDate(sendAt);
      if (!expiration) throw new ToolRefusal(`Invalid sendAt date: '${sendAt}'`);
      // The present moment is refused too. A day alone means its midnight UTC, so today's date has
      // already passed.
      if (expiration.getTime() <= Date.now()) {
        throw new ToolRefusal('sendAt must be in the future');
      }
      const draft = await findDraft(headerMessageId);
      refuseWhileSending(headerMessageId);
      // An empty key counts as none and gives the default.
      const value = { expiration, actionKey: actionKey || SendActionsStore.DefaultSendActionKey };
      // The last argument is what an undo puts back: a draft without a schedule.
      saveSchedule('send', draft, value, NOT_SCHEDULED);
      return { scheduled: true, headerMessageId, sendAt: expiration };
    },
  );

  defineTool(
    server,
    'cancel_scheduled_send',
    'Cancel a pending "Send Later" schedule on a draft so it will not be sent automatically. Errors if the draft has no active schedule.',
    { headerMessageId: z.string().describe('The headerMessageId of the draft') },
    'write',
    async ({ headerMessageId }) => {
      const draft = await findDraft(headerMessageId);
      const schedule = scheduleOf(draft);
      // Metadata can remain after a schedule has ended, so its value is asked and not its
      // presence.
      if (!isScheduled(schedule)) {
        throw new ToolRefusal(`Draft '${headerMessageId}' does not have a pending scheduled send`);
      }
      // Checked as 'write', like the tool itself: stopping a draft from leaving needs no right to
      // send.
      saveSchedule('write', draft, ended(schedule));
      return { cancelled: true, headerMessageId };
    },
  );

  defineTool(
    server,
    'list_scheduled_sends',
    'List drafts that currently have a pending "Send Later" schedule, i.e. will be sent automatically at a future time.',
    { accountId: z.string().optional().describe('Restrict to a single account') },
    'read',
    async ({ accountId }) => {
      if (accountId) refuseIf(checkAccountAccess(accountId));
      const drafts = await DatabaseStore.findAll<Message>(Message, {
        draft: true,
        accountId: accountId ? [accountId] : idsOfAllowedAccounts(),
      })
        .where(Message.attributes.pluginMetadata.contains(SEND_LATER))
        .distinct();
      // The query finds drafts that carry the metadata, whatever it says. Those no longer
      // scheduled, and those whose time has come, are taken out here. The soonest comes first, as
      // Number turns the dates into milliseconds, and the filter before it is why the schedule may
      // be taken as present.
      return (await allowedMessages(drafts))
        .map(draft => ({ draft, schedule: scheduleOf(draft) }))
        .filter(({ schedule }) => isScheduled(schedule) && !isDue(schedule))
        .sort((one, other) => Number(one.schedule!.expiration) - Number(other.schedule!.expiration))
        .map(({ draft, schedule }) => ({
          headerMessageId: draft.headerMessageId,
          threadId: draft.threadId,
          subject: draft.subject,
          to: draft.to.map(serializeContact),
          accountId: draft.accountId,
          sendAt: schedule!.expiration,
          actionKey: schedule!.actionKey ?? null,
        }));
    },
  );
}

/**
 * Asks for drafts only, so a sent message with the same headerMessageId is not found. A closed
 * draft gives the same answer as a missing one.
 */
async function findDraft(headerMessageId: string): Promise<Message> {
  const found = await DatabaseStore.findBy<Message>(Message, {
    headerMessageId,
    draft: true,
  }).include(Message.attributes.body);
  const [draft] = await allowedMessages(found ? [found] : []);
  if (!draft) throw new ToolRefusal(`Draft with headerMessageId '${headerMessageId}' not found`);
  return draft;
}

/** Written on another computer, it may be here without its text. An empty message must not leave. */
async function findDraftWithText(headerMessageId: string): Promise<Message> {
  const draft = await findDraft(headerMessageId);
  if (typeof draft.body === 'string') return draft;
  // Serves as the wait alone, and its result is dropped. The draft is read anew below, which also
  // runs the access check a second time.
  await withText(draft);
  // That can take long, and the person may have changed or closed it meanwhile.
  const complete = await findDraft(headerMessageId);
  // Still without a text if the fetch failed or took too long, and then the draft is refused.
  if (typeof complete.body === 'string') return complete;
  throw new ToolRefusal(`The text of draft '${headerMessageId}' could not be fetched`);
}

/** The person has sent it, and can still take it back. */
function refuseWhileSending(headerMessageId: string): void {
  if (!DraftStore.isSendingDraft(headerMessageId)) return;
  throw new ToolRefusal(`Draft '${headerMessageId}' is being sent already`);
}

/** Half a sentence would leave. */
function refuseWhileWriting(headerMessageId: string): void {
  if (!DraftStore.isBeingWritten(headerMessageId)) return;
  throw new ToolRefusal(
    `The person is writing draft '${headerMessageId}', or has it open in its own window. Ask them to send it there, or to close it first.`,
  );
}

/**
 * The category is the right that queue checks, so it must match that of the calling tool. Without
 * an undoValue the task gets no such key.
 */
function saveSchedule(
  category: AccessCategory,
  model: Message,
  value: SendSchedules.SendSchedule,
  undoValue?: SendSchedules.SendSchedule,
): void {
  // The task counts the time in its own way, in the very objects that it gets.
  const values = { value: { ...value }, ...(undoValue && { undoValue: { ...undoValue } }) };
  // The task gets the copies made above. Otherwise its changes would reach NOT_SCHEDULED, which
  // later calls share.
  queue([SyncbackMetadataTask.forSaving({ model, pluginId: SEND_LATER, ...values })], category);
}
