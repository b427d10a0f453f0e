import { localized } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import { ThreadExpansion } from './thread-expansion';
import type { ThreadListItem } from './thread-list-item';
import { useExpansion } from './use-expansion';

/** Shows the messages of a conversation below it. */
export function ConversationToggle({ thread }: { readonly thread: ThreadListItem }) {
  const isExpanded = useExpansion(expansion => expansion.isExpanded(thread.id));
  if (thread.__messages.length < 2) return null;
  return (
    <div
      className={isExpanded ? 'conversation-toggle expanded' : 'conversation-toggle'}
      title={isExpanded ? localized('Collapse conversation') : localized('Show all messages')}
      onClick={event => {
        event.stopPropagation();
        ThreadExpansion.toggle(thread.id);
      }}
    >
      <RetinaImg name="icon-thread-disclosure.png" mode={RetinaImg.Mode.ContentIsMask} />
    </div>
  );
}
