/*
 * Builds email drafts for assistants, either new or as a reply to a thread, and stores them
 * without sending. Both tools take the same path: DraftFactory makes the draft, draftTextOf fits
 * the given body to it, prepareNewDraft runs, and save queues a SyncbackDraftTask and waits for
 * draftStorage. Access is checked early and again just before saving, because settings can change
 * during the waits between. The headerMessageId that comes back is what the sending tools take to
 * find the draft.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import {
  AccountStore,
  Actions,
  Contact,
  ContactStore,
  DatabaseStore,
  DraftFactory,
  Message,
  SyncbackDraftTask,
  Thread,
  draftStorage,
  prepareNewDraft,
} from 'quenby-exports';
import { checkAccountAccess, isMessageAllowed, isThreadAllowed } from '../mcp-access-control';
import { ToolRefusal, defineTool, refuseIf, type Validators } from '../tool-definition';
import { draftTextOf } from './draft-text';
import { notFound, withText } from './mail-reading';
import { refuseIfTakenBack } from './queue';

interface Recipient {
  readonly name?: string | undefined;
  readonly email: string;
}

/** The tools that write drafts. Nothing of theirs leaves by itself. */
export function registerDraftTools(server: McpServer, z: Validators): void {
  // Shared by to, cc and bcc. An empty list passes here, and send_draft is where a draft without
  // recipients is refused.
  const recipients = z.array(z.object({ name: z.string().optional(), email: z.string() }));

  defineTool(
    server,
    'create_draft',
    'Create a new email draft (does not send it)',
    {
      to: recipients.describe('Recipients'),
      cc: recipients.optional().describe('CC recipients'),
      bcc: recipients.optional().describe('BCC recipients'),
      subject: z.string().describe('Email subject'),
      body: z.string().describe('Email body (HTML)'),
      accountId: z
        .string()
        .optional()
        .describe('Account ID to send from (uses default if omitted)'),
    },
    'write',
    async ({ to, cc, bcc, subject, body, accountId }) => {
      // Decides both the plaintext flag and the form of the body, so that the two agree.
      const isHTML = DraftFactory.useHTML();
      // An omitted cc, bcc or accountId adds no key at all, so the factory sees it as not given
      // and picks the account itself.
      const draft = await DraftFactory.createDraft({
        to: await contactsFrom(to),
        subject,
        plaintext: !isHTML,
        body: await draftTextOf(body, isHTML),
        ...(cc && { cc: await contactsFrom(cc) }),
        ...(bcc && { bcc: await contactsFrom(bcc) }),
        ...(accountId && senderIn(accountId)),
      });
      // Looks at the draft's own account: without an accountId the factory has chosen one that
      // senderIn did not check.
      refuseIf(checkAccountAccess(draft.accountId));
      prepareNewDraft(draft);
      await save(draft);
      const { headerMessageId } = draft;
      return { headerMessageId, accountId: draft.accountId, subject: draft.subject };
    },
  );

  defineTool(
    server,
    'reply_to_thread',
    'Create a reply draft to the latest message in a thread',
    {
      threadId: z.string().describe('Thread ID to reply to'),
      body: z.string().describe('Reply body (HTML)'),
      type: z.enum(['reply', 'reply-all']).default('reply').describe('Reply type (default: reply)'),
    },
    'write',
    async ({ threadId, body, type }) => {
      const thread = await DatabaseStore.find<Thread>(Thread, threadId);
      if (!thread || !isThreadAllowed(thread)) throw notFound('Thread', threadId);
      const draft = await DraftFactory.createDraftForReply({
        message: await latestMessage(thread),
        thread,
        type,
      });
      // The reply's own plaintext flag decides here, not the general setting that create_draft
      // asks for.
      const text = await draftTextOf(body, !draft.plaintext);
      prepareNewDraft(draft);
      // Comes after prepareNewDraft, so that the text stands above whatever body the draft has by
      // then.
      draft.body = `${text}\n\n${draft.body}`;
      // Its folder may have been closed to assistants meanwhile.
      if (!isThreadAllowed(thread)) throw notFound('Thread', threadId);
      // Checks the write right and the account again, but not the folders of the thread, hence the
      // check before it.
      await save(draft);
      const { headerMessageId, accountId } = draft;
      return { headerMessageId, accountId, threadId: draft.threadId };
    },
  );
}

/**
 * By the names under which the person knows them. The composer shows a name in place of its address, and an assistant
 * that a mail has tricked could give a friend's to a stranger.
 */
function contactsFrom(recipients: readonly Recipient[]): Promise<Contact[]> {
  return Promise.all(
    recipients.map(async ({ email }) => {
      // The known name is used only if the parsed address equals the given text exactly. Otherwise
      // the name stays empty, and the one that the assistant sent is not used.
      const [known] = await ContactStore.parseContactsInString(email);
      return new Contact({ email, name: known?.email === email ? known.name : '' });
    }),
  );
}

/**
 * Returns the account and its sender together, to be spread over the other arguments, so that a
 * draft does not get one without the other. Access comes before the lookup.
 */
function senderIn(accountId: string): Partial<Message> {
  refuseIf(checkAccountAccess(accountId));
  const account = AccountStore.accountForId(accountId);
  if (!account) throw new ToolRefusal(`Account '${accountId}' not found`);
  return { accountId, from: [account.defaultMe()] };
}

/** A draft is no answer yet, and must not be answered. */
async function latestMessage({ id }: Thread): Promise<Message> {
  // The body has to be asked for by name: withText takes a message without one for a text that
  // must still be fetched.
  const { body, date } = Message.attributes;
  const messages = await DatabaseStore.findAll<Message>(Message, { threadId: id, draft: false })
    .include(body)
    .order(date.descending());
  // The list runs from newest to oldest, so this is the newest that may be shown. If the newest is
  // hidden and the second is allowed, the second is answered.
  const message = messages.find(each => !each.isHidden() && isMessageAllowed(each));
  if (!message) throw new ToolRefusal('No visible message found in thread');
  return withText(message);
}

/** Resolves when the draft cannot get lost any more. */
async function save(draft: Message): Promise<void> {
  // Nothing is awaited between this check and queueTask, so a right cannot be taken back in
  // between.
  refuseIfTakenBack('write', draft.accountId);
  draft.pristine = false;
  const task = new SyncbackDraftTask({ draft });
  Actions.queueTask(task);
  await draftStorage.keep(task);
}
