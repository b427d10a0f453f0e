/*
 * Reports who opened sent messages and followed their links, from metadata that the tracking
 * plugins keep on each message. trackedMessages builds the query for the two list tools and checks
 * the account and the dates, allowedMessages removes what is closed, and messageTrackingSummary
 * turns the raw metadata into counts and events. Filters on opens, clicks and activity time, as
 * well as paging, work on these summaries in memory. Dates come in as ISO text and are compared
 * with message dates in the query, but with event times in seconds.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { DatabaseStore, Message, Tracking } from 'quenby-exports';
import { allowedMessages, checkAccountAccess, idsOfAllowedAccounts } from '../mcp-access-control';
import { serializeContact } from '../mcp-serializers';
import { ToolRefusal, defineTool, refuseIf, type Validators } from '../tool-definition';
import { isoDate } from './iso-date';
import { notFound } from './mail-reading';

const { OPEN_TRACKING_ID, LINK_TRACKING_ID } = Tracking;

/** As the hosted service counts them. */
interface OpenValue {
  readonly open_count?: number;
  readonly open_data?: readonly Tracking.TrackingEvent[];
}

/**
 * The count and the events stand side by side, and the code here does not derive one from the
 * other.
 */
interface LinkValue {
  readonly links?: readonly {
    readonly url: string;
    readonly click_count?: number;
    readonly click_data?: readonly Tracking.TrackingEvent[];
  }[];
}

/**
 * The keys are the choices of trackingType in list_tracked_messages, which looks them up here, so
 * a new choice needs an entry in both places.
 */
const PLUGIN_IDS = {
  opens: [OPEN_TRACKING_ID],
  links: [LINK_TRACKING_ID],
  either: [OPEN_TRACKING_ID, LINK_TRACKING_ID],
} as const;

/**
 * The dates are still text as the assistant wrote it. trackedMessages reads them and refuses what
 * is no ISO date.
 */
interface SentMessages {
  readonly accountId?: string | undefined;
  readonly sentAfter?: string | undefined;
  readonly sentBefore?: string | undefined;
}

/** The tools that tell who has opened sent mail, and followed its links. */
export function registerTrackingTools(server: McpServer, z: Validators): void {
  const accountId = z.string().optional().describe('Restrict to a single account');

  defineTool(
    server,
    'get_message_tracking',
    'Get open-tracking and link-tracking data for a single sent message: total open count, per-recipient open timestamps, and per-link click counts with per-recipient click timestamps.',
    { messageId: z.string().describe('The message ID') },
    'read',
    async ({ messageId }) => {
      const found = await DatabaseStore.find<Message>(Message, messageId);
      const [message] = await allowedMessages(found ? [found] : []);
      if (!message) throw notFound('Message', messageId);
      const tracking = messageTrackingSummary(message);
      // Refuses only when both kinds are missing. A tracked message that nobody has opened has
      // opens with a count of 0, which is an object, and is answered.
      if (!tracking.opens && !tracking.links) {
        throw new ToolRefusal(`Message '${messageId}' has no open-tracking or link-tracking data`);
      }
      const { id, threadId, subject, date } = message;
      return { id, threadId, subject, date, accountId: message.accountId, ...tracking };
    },
  );

  defineTool(
    server,
    'list_tracked_messages',
    'List sent messages that have open-tracking and/or link-tracking enabled, along with their open/click data. Use sentAfter/sentBefore to bound by send date (e.g. "everything sent this month") and openedAfter to filter by when the open/click activity itself happened (e.g. "opened today"). Answers questions like "which of my emails have been opened today" or "every email I sent this month with link tracking".',
    {
      accountId,
      trackingType: z
        .enum(['opens', 'links', 'either'])
        .default('either')
        .describe('Only include messages with open-tracking, link-tracking, or either (default)'),
      sentAfter: z.string().optional().describe('ISO 8601 date - only messages sent after this'),
      sentBefore: z.string().optional().describe('ISO 8601 date - only messages sent before this'),
      openedAfter: z
        .string()
        .optional()
        .describe(
          'ISO 8601 date - only include messages with an open or link-click event at/after this time (filters on activity time, not send date)',
        ),
      minOpens: z
        .number()
        .optional()
        .describe('Only include messages with at least this many total opens'),
      minClicks: z
        .number()
        .optional()
        .describe('Only include messages with at least this many total link clicks'),
      limit: z.number().default(50).describe('Max results to return (default 50)'),
      offset: z.number().default(0).describe('Offset for pagination'),
    },
    'read',
    async ({ trackingType, openedAfter, minOpens, minClicks, limit, offset, ...sent }) => {
      // The rest of the arguments, accountId, sentAfter and sentBefore, goes on as it is. Bad ones
      // throw here, before the database is read.
      const query = trackedMessages(PLUGIN_IDS[trackingType], sent);
      // Event timestamps count seconds and dates milliseconds, hence the division: one day after
      // the epoch is 86400000 ms and becomes 86400. Without openedAfter this is 0, and the filter
      // below does not use it.
      const since = Number(dateOf({ openedAfter })) / 1000;
      // The messages found are all summarized before a page is cut, because the filters below need
      // counts and times out of the metadata.
      const tracked = (await allowedMessages(await query)).map(message => ({
        message,
        tracking: messageTrackingSummary(message),
      }));
      // Conditions that were left out let everything pass, and the others must hold together. The
      // -1 stands for a message without open tracking, so that even a minOpens of 0 leaves it out,
      // while one that is tracked but unopened has 0 and stays.
      const wanted = tracked.filter(
        ({ tracking }) =>
          (minOpens === undefined || (tracking.opens?.count ?? -1) >= minOpens) &&
          (minClicks === undefined || clicksOf(tracking) >= minClicks) &&
          (!openedAfter || eventsOf(tracking).some(({ timestamp }) => timestamp >= since)),
      );
      // The total is taken before the cut, so that the assistant can tell whether more pages
      // follow. An offset of 50 with a limit of 50 gives the entries 50 to 99, and a limit of 0
      // counts as 50.
      const start = offset || 0;
      return {
        total: wanted.length,
        messages: wanted.slice(start, start + (limit || 50)).map(({ message, tracking }) => ({
          id: message.id,
          threadId: message.threadId,
          subject: message.subject,
          to: message.to.map(serializeContact),
          date: message.date,
          accountId: message.accountId,
          ...tracking,
        })),
      };
    },
  );

  defineTool(
    server,
    'get_top_links',
    'Rank links from link-tracking-enabled sent messages by total click count, across a time range. Answers questions like "what are my highest performing links" or "which links get clicked the most".',
    {
      accountId,
      sentAfter: z
        .string()
        .optional()
        .describe('ISO 8601 date - only consider messages sent after this'),
      sentBefore: z
        .string()
        .optional()
        .describe('ISO 8601 date - only consider messages sent before this'),
      limit: z.number().default(10).describe('Max number of links to return (default 10)'),
    },
    'read',
    async ({ limit, ...sent }) => {
      const messages = await allowedMessages(await trackedMessages([LINK_TRACKING_ID], sent));
      // Gives one entry for each link of each message. The same address in two messages stays two
      // entries, told apart by messageId. Three clicks by two people give 2 uniqueRecipients, as
      // the set keeps each recipient once.
      return messages
        .flatMap(message =>
          (messageTrackingSummary(message).links?.links ?? []).map(
            ({ url, clickCount, events }) => ({
              url,
              clickCount,
              uniqueRecipients: new Set(events.map(({ recipient }) => recipient)).size,
              messageId: message.id,
              threadId: message.threadId,
              subject: message.subject,
              date: message.date,
              accountId: message.accountId,
            }),
          ),
        )
        .sort((one, other) => other.clickCount - one.clickCount)
        .slice(0, limit || 10);
    },
  );
}

/** What is known of a message's readers. Null for each kind of tracking that it went without. */
export function messageTrackingSummary(message: Message) {
  // Missing metadata is passed on as it is, which lets callers tell an untracked message from one
  // with no readers yet. Where there is metadata, a missing count becomes 0 and missing lists
  // become empty.
  const opened = message.metadataForPluginId<OpenValue>(OPEN_TRACKING_ID);
  const followed = message.metadataForPluginId<LinkValue>(LINK_TRACKING_ID);
  return {
    opens: opened && { count: opened.open_count ?? 0, events: eventList(opened.open_data) },
    links: followed && {
      links: (followed.links ?? []).map(({ url, click_count, click_data }) => ({
        url,
        clickCount: click_count ?? 0,
        events: eventList(click_data),
      })),
    },
  };
}

/**
 * Follows the function above, so the helpers below notice when its result changes.
 */
type TrackingSummary = ReturnType<typeof messageTrackingSummary>;

/**
 * Copies these two fields alone, so that whatever else an event holds does not reach the
 * assistant. A missing list gives an empty one.
 */
const eventList = (events: readonly Tracking.TrackingEvent[] = []) =>
  events.map(({ recipient, timestamp }) => ({ recipient, timestamp }));

/**
 * Adds up the links of one message: counts of 2, 0 and 3 give 5. Without link tracking it is 0.
 */
const clicksOf = ({ links }: TrackingSummary) =>
  (links?.links ?? []).reduce((sum, { clickCount }) => sum + clickCount, 0);

/**
 * Opens and clicks in one list, so that for openedAfter a click counts as much as an open.
 */
const eventsOf = ({ opens, links }: TrackingSummary) => [
  ...(opens?.events ?? []),
  ...(links?.links ?? []).flatMap(({ events }) => events),
];

/** Newest first. */
function trackedMessages(
  pluginIds: readonly string[],
  { accountId, sentAfter, sentBefore }: SentMessages,
) {
  // These checks run at the call itself. The query that is returned has not been read yet, and
  // runs when the caller awaits it.
  if (accountId) refuseIf(checkAccountAccess(accountId));
  const after = dateOf({ sentAfter });
  const before = dateOf({ sentBefore });
  const { pluginMetadata, date } = Message.attributes;
  const query = DatabaseStore.findAll<Message>(Message, {
    draft: false,
    accountId: accountId ? [accountId] : idsOfAllowedAccounts(),
  }).where(pluginMetadata.containsAny([...pluginIds]));
  // Both bounds are exclusive. As a day alone means its midnight UTC, a sentBefore of the 5th
  // leaves out the whole 5th, while a sentAfter of the 5th takes in what was sent later that day.
  if (after) query.where(date.greaterThan(after));
  if (before) query.where(date.lessThan(before));
  return query.distinct().order(date.descending()).background();
}

/** Of one argument by its name. Without a text there is none. */
function dateOf(argument: Readonly<Record<string, string | undefined>>): Date | null {
  // Callers pass an object such as { sentAfter }, so that the variable's name becomes the name in
  // the error message. Only the first entry is read.
  const [[name, text]] = Object.entries(argument) as [[string, string | undefined]];
  // An empty text counts as left out and is not refused as a bad date.
  if (!text) return null;
  const date = isoDate(text);
  if (!date) throw new ToolRefusal(`Invalid ${name} date: '${text}'`);
  return date;
}
