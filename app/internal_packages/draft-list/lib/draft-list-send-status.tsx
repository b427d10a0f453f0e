import { useWrittenDates } from 'quenby-component-kit';
import { DateUtils, type Message } from 'quenby-exports';

/** When the draft was last saved. */
export function DraftListSendStatus({ draft }: { readonly draft: Message }) {
  useWrittenDates();
  return (
    <span className="timestamp">
      <bdi>{DateUtils.shortTimeString(draft.date)}</bdi>
    </span>
  );
}
DraftListSendStatus.displayName = 'DraftListSendStatus';
DraftListSendStatus.containerRequired = false;
