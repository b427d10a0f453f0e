/*
 * Lets assistants list accounts and folders, search and list threads, and read threads and
 * messages, as serialized objects. A closed account or folder that is named outright is refused,
 * while closed entries in lists are left out. Both thread lists build a query and give it to
 * newestFirst, which reads the ids of one page and then loads the threads in blocks. Single
 * threads and messages pass the access check first and then go through withText, which waits for a
 * missing body. Other tools use withText and notFound too.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import {
  AccountStore,
  CategoryStore,
  DatabaseStore,
  Message,
  SearchQueryParser,
  Thread,
  findsManyThreads,
  whenFetched,
} from 'quenby-exports';
import {
  allowedMessages,
  checkAccountAccess,
  checkFolderAccess,
  idsOfAllowedAccounts,
  isAccountAllowed,
  isFolderAllowed,
  isMessageAllowed,
  isThreadAllowed,
} from '../mcp-access-control';
import {
  serializeFolder,
  serializeMessageDetail,
  serializeThreadDetail,
  serializeThreadSummary,
} from '../mcp-serializers';
import { ToolRefusal, defineTool, refuseIf, type Validators } from '../tool-definition';

/**
 * Taken from the store's own method, so that it follows when findAll changes.
 */
type ThreadQuery = ReturnType<typeof DatabaseStore.findAll<Thread>>;

/**
 * As the tools hand them on. They may still be negative or broken numbers, which newestFirst puts
 * right.
 */
interface Page {
  readonly limit: number;
  readonly offset: number;
}

/** Most texts are on this computer. The mail server has to send the others first. */
const LONGEST_FETCH_MS = 20_000;
/**
 * Size of the blocks in which newestFirst loads threads. The default search page of 150 takes
 * three.
 */
const THREADS_AT_ONCE = 50;

/** The tools with which assistants find their way through the mail. They change nothing. */
export function registerReadingTools(server: McpServer, z: Validators): void {
  defineTool(
    server,
    'list_accounts',
    'List all email accounts configured in Quenby',
    {},
    'read',
    async () =>
      AccountStore.accounts()
        .filter(({ id }) => isAccountAllowed(id))
        .map(account => ({
          id: account.id,
          name: account.name,
          email: account.emailAddress,
          provider: account.provider,
          usesLabels: account.usesLabels(),
        })),
  );

  defineTool(
    server,
    'list_folders',
    'List all folders/labels for an email account. Each entry includes a `role` — a provider-agnostic identifier (e.g. "inbox", "sent", "drafts", "trash", "spam", "archive", "all", "important", "snoozed") for standard folders, or null for user-created ones. Use `role` rather than `name` to find a standard folder like Sent or Trash, since the display name varies by provider (e.g. "Sent Mail" vs "Sent Items" vs Gmail\'s SENT label).',
    { accountId: z.string().describe('The account ID to list folders for') },
    'read',
    async ({ accountId }) => {
      refuseIf(checkAccountAccess(accountId));
      // A closed folder is left out silently, unlike a closed account, which is refused above.
      return CategoryStore.categories(accountId)
        .filter(({ id }) => isFolderAllowed(accountId, id))
        .map(serializeFolder);
    },
  );

  defineTool(
    server,
    'search_mail',
    'Search for email threads using query syntax. Keywords: from:<email>, to:<email>, subject:<text>, in:<folder> (matches a folder/label\'s standard role when it has one, e.g. "in:sent", "in:inbox", "in:trash", "in:drafts", "in:spam", "in:archive" — this works across providers without needing to look up folder names first; falls back to matching the folder/path name for custom folders/labels), is:unread|read|starred|unstarred, has:attachment, before:<date>/since:<date>/after:<date> (accepts natural language like "yesterday", "2 days ago", "last week", or an exact date like "2018/05/31"). Combine terms with AND (the default between adjacent terms), OR, and NOT; use parentheses to group and "quoted phrases" for exact matches. Examples: \'in:sent project alpha\', \'from:alice is:unread\', \'(to:bob OR to:carol) has:attachment\'.',
    {
      query: z.string().describe('Search query string'),
      accountId: z.string().optional().describe('Optional account ID to scope the search'),
      limit: z.number().default(150).describe('Max results to return (default 150)'),
      offset: z
        .number()
        .default(0)
        .describe('Number of results to skip for pagination (default 0)'),
    },
    'read',
    async ({ query, accountId, limit, offset }) => {
      // Without an account the search is held to the allowed ones by the query below. An empty
      // text counts as no account.
      if (accountId) refuseIf(checkAccountAccess(accountId));
      const threads = DatabaseStore.findAll<Thread>(Thread, {
        accountId: accountId ? [accountId] : idsOfAllowedAccounts(),
      });
      // Changes the query in place and has to be awaited, as newestFirst would otherwise read
      // without the search condition.
      await addSearch(threads, query);
      // A limit of 0 becomes 150. A negative one passes here and is raised to 1 in newestFirst.
      const page = { limit: limit || 150, offset };
      return newestFirst(threads, page, { includeMessageCount: true });
    },
  );

  defineTool(
    server,
    'list_threads',
    'List threads in a specific folder/label. To find a standard folder like Sent or Trash, call list_folders first and pick the entry whose `role` matches ("inbox", "sent", "drafts", "trash", "spam", "archive", "all", "important", "snoozed") — the exact folder name varies by provider, so don\'t guess it from `name`.',
    {
      folderId: z
        .string()
        .describe('The folder/label ID (from list_folders — match by `role` for standard folders)'),
      accountId: z.string().describe('The account ID'),
      limit: z.number().default(25).describe('Max results (default 25)'),
      offset: z.number().default(0).describe('Offset for pagination'),
      unread: z.boolean().optional().describe('Filter to unread only'),
    },
    'read',
    async ({ folderId, accountId, limit, offset, unread }) => {
      refuseIf(checkFolderAccess(accountId, folderId));
      const { categories } = Thread.attributes;
      const threads = DatabaseStore.findAll<Thread>(Thread, [categories.contains(folderId)]);
      // Compared with undefined because false is a filter too: it asks for read threads, while
      // leaving it out gives both.
      if (unread !== undefined) threads.where({ unread });
      return newestFirst(threads, { limit: limit || 25, offset });
    },
  );

  defineTool(
    server,
    'get_thread',
    'Get a thread with all its messages and full body content',
    { threadId: z.string().describe('The thread ID') },
    'read',
    async ({ threadId }) => {
      const thread = await DatabaseStore.find<Thread>(Thread, threadId);
      if (!thread || !isThreadAllowed(thread)) throw notFound('Thread', threadId);
      const { body, date } = Message.attributes;
      const messages = await DatabaseStore.findAll<Message>(Message, { threadId })
        .include(body)
        .order(date.ascending());
      // Filtered first, so that no text is fetched for a message that stays hidden. The waits run
      // side by side instead of adding up, and Promise.all keeps the order by date.
      const complete = await Promise.all(messages.filter(isMessageAllowed).map(withText));
      const detail = await serializeThreadDetail(thread, complete);
      // The serializer can return nothing for a thread, which is answered like a missing one.
      if (!detail) throw notFound('Thread', threadId);
      return detail;
    },
  );

  defineTool(
    server,
    'get_message',
    'Get a single message with full body content',
    { messageId: z.string().describe('The message ID') },
    'read',
    async ({ messageId }) => {
      const found = await DatabaseStore.find<Message>(Message, messageId).include(
        Message.attributes.body,
      );
      // A missing message becomes an empty list, so that missing and closed ones end in the same
      // answer. This has to come before withText, which may fetch from the mail server.
      const [message] = await allowedMessages(found ? [found] : []);
      const detail = message && (await serializeMessageDetail(await withText(message)));
      if (!detail) throw notFound('Message', messageId);
      return detail;
    },
  );
}

/** What is hidden from assistants looks the same to them. */
export function notFound(kind: 'Thread' | 'Message', id: string): ToolRefusal {
  return new ToolRefusal(`${kind} '${id}' not found`);
}

/** The message with its text, when that can be had. */
export async function withText(message: Message): Promise<Message> {
  // An empty text is a text as well, and is not waited for.
  if (typeof message.body === 'string') return message;
  // When nothing comes in time the message goes back as it was, without a text. Callers that
  // cannot do without one must look at the body again, as findDraftWithText does.
  return (await whenFetched(message, LONGEST_FETCH_MS)) ?? message;
}

/**
 * Adds the search condition to the query that it gets, and returns nothing. It does not run the
 * query.
 */
async function addSearch(threads: ThreadQuery, query: string): Promise<void> {
  let tree: ReturnType<typeof SearchQueryParser.parse>;
  try {
    tree = SearchQueryParser.parse(query);
  } catch {
    // What the parser cannot read is searched for as it stands, so that a stray bracket does not
    // fail the call.
    threads.search(query);
    return;
  }
  threads.structuredSearch(tree, { findsMany: await findsManyThreads(tree) });
}

/** First only finds out which they are: the database would otherwise read and sort all that fit. */
async function newestFirst(
  threads: ThreadQuery,
  { limit, offset }: Page,
  options?: { readonly includeMessageCount: boolean },
) {
  // Whole numbers in range come out of the two bounds: a limit of 0.5 is floored to 0 and raised
  // to 1, 2.7 becomes 2, and an offset of -3 becomes 0.
  const ids = await threads
    .order(Thread.attributes.lastMessageReceivedTimestamp.descending())
    // The database takes a negative number for "all", which would hold up the window, and refuses parts of one.
    .limit(Math.max(1, Math.floor(limit)))
    .offset(Math.max(0, Math.floor(offset)))
    .background()
    .idsOnly();
  const summaries: ReturnType<typeof serializeThreadSummary>[] = [];
  // Many at once would hold up the window.
  for (let start = 0; start < ids.length; start += THREADS_AT_ONCE) {
    // With 120 ids the blocks hold 50, 50 and 20. Each is awaited before the next, which leaves
    // room for other work between them.
    const some = ids.slice(start, start + THREADS_AT_ONCE);
    const found = await DatabaseStore.modelify<Thread>(Thread, some);
    summaries.push(...found.map(thread => serializeThreadSummary(thread, options)));
  }
  // Threads without a summary drop out after paging, so a page can be shorter than its limit. If 3
  // of 25 drop out, 22 are returned, and the next page still starts at offset 25.
  return summaries.filter(summary => summary !== null);
}
