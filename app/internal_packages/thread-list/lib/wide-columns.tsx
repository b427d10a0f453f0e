import { Utils } from 'quenby-exports';
import {
  AccountColorRail,
  InjectedComponent,
  InjectedComponentSet,
  ListTabular,
  MailImportantIcon,
  MailLabelSet,
  RetinaImg,
} from 'quenby-component-kit';
import { ConversationToggle } from './conversation-toggle';
import { ThreadArchiveQuickAction, ThreadTrashQuickAction } from './quick-actions';
import { getSnippet, subject } from './row-texts';
import { SubRowContainer, openSubRow, senderName, textOfSubRow } from './sub-row';
import { isMessageRow, type ThreadListItem } from './thread-list-item';
import { ThreadListIcon } from './thread-list-icon';
import { ThreadListParticipants } from './thread-list-participants';
import { SubRowTimestamp, ThreadListTimestamp } from './thread-list-timestamp';

const { Column } = ListTabular;

const TIMESTAMP = { role: 'ThreadListTimestamp' };

/** By default the time; reminders may say more. */
export function InjectedTimestamp({ thread }: { readonly thread: ThreadListItem }) {
  return (
    <InjectedComponent
      className="thread-injected-timestamp"
      fallback={ThreadListTimestamp}
      exposedProps={{ thread }}
      matching={TIMESTAMP}
    />
  );
}

export function DraftPencil({ thread }: { readonly thread: ThreadListItem }) {
  if (!thread.__messages.some(({ draft }) => draft)) return null;
  return (
    <RetinaImg
      name="icon-draft-pencil.png"
      className="draft-icon"
      mode={RetinaImg.Mode.ContentPreserve}
    />
  );
}

const state = new Column<ThreadListItem>({
  name: '★',
  resolver: item => {
    if (isMessageRow(item)) {
      return (
        <div className="sub-row-state">
          <div className="sub-row-rail" />
          {/* Takes up the room that it has above, so that the columns line up. */}
          <MailImportantIcon thread={item} showIfAvailableForAnyAccount />
        </div>
      );
    }
    return (
      <div className="thread-state">
        <AccountColorRail accountId={item.accountId} />
        <div className="leading-slot">
          <ConversationToggle thread={item} />
        </div>
        <ThreadListIcon thread={item} />
        <MailImportantIcon thread={item} showIfAvailableForAnyAccount />
        <InjectedComponentSet
          inline
          containersRequired={false}
          matching={{ role: 'ThreadListIcon' }}
          className="thread-injected-icons"
          exposedProps={{ thread: item }}
        />
      </div>
    );
  },
});

const participants = new Column<ThreadListItem>({
  name: 'Participants',
  width: 200,
  resolver: item => {
    if (!isMessageRow(item)) {
      return (
        <div className="participants-and-draft">
          <ThreadListParticipants thread={item} />
          <DraftPencil thread={item} />
        </div>
      );
    }
    return (
      <SubRowContainer
        messageId={item.__message.id}
        className="participants sub-row"
        onClick={event => openSubRow(item, event)}
      >
        {senderName(item)}
      </SubRowContainer>
    );
  },
});

const message = new Column<ThreadListItem>({
  name: 'Message',
  flex: 4,
  resolver: item => {
    if (isMessageRow(item)) {
      return (
        <div className="details sub-row" onClick={event => openSubRow(item, event)}>
          {textOfSubRow(item)}
        </div>
      );
    }
    const hasAttachment =
      item.attachmentCount > 0 &&
      item.__messages.some(({ files }) => Utils.showIconForAttachments(files));
    return (
      <span className="details">
        <MailLabelSet thread={item} />
        <span className="subject" dir="auto">
          {subject(item.subject)}
        </span>
        <span className="snippet" dir="auto">
          {getSnippet(item)}
        </span>
        {hasAttachment && <div className="thread-icon thread-icon-attachment" />}
      </span>
    );
  },
});

const date = new Column<ThreadListItem>({
  name: 'Date',
  resolver: item =>
    isMessageRow(item) ? (
      <SubRowTimestamp message={item.__message} />
    ) : (
      <InjectedTimestamp thread={item} />
    ),
});

const hoverActions = new Column<ThreadListItem>({
  name: 'HoverActions',
  resolver: item =>
    isMessageRow(item) ? null : (
      <div className="inner">
        <InjectedComponentSet
          inline
          containersRequired={false}
          matching={{ role: 'ThreadListQuickAction' }}
          className="thread-injected-quick-actions"
          exposedProps={{ thread: item }}
        >
          <ThreadTrashQuickAction thread={item} />
          <ThreadArchiveQuickAction thread={item} />
        </InjectedComponentSet>
      </div>
    ),
});

/** One line for each conversation, where the list has the room. */
export const Wide = [state, participants, message, date, hoverActions] as const;
