import { MailImportantIcon, MailLabelSet } from 'quenby-component-kit';
import { Platform, localized, type Message, type Thread } from 'quenby-exports';
import { SubjectLineIcons } from './not-built-yet';

interface ShownConversation {
  readonly thread: Thread;
  readonly messages: readonly Message[];
}

/** What the conversation is about, with its labels. */
export function subjectBar({ thread, messages }: ShownConversation) {
  return (
    <header className="message-subject-wrap">
      <MailImportantIcon thread={thread} />
      <div className="message-subject-and-labels">
        <span className="message-subject" onContextMenu={offerCopy}>
          <bdi>{thread.subject || localized('(No Subject)')}</bdi>
        </span>
        <MailLabelSet thread={thread} messages={messages} removable includeCurrentCategories />
      </div>
      <SubjectLineIcons />
    </header>
  );
}

function offerCopy(): void {
  if (getSelection()?.type === 'Range') Platform.menuBridge.popupTemplate([{ role: 'copy' }]);
}
