import { DateUtils, FocusedPerspectiveStore, type Category, type Thread } from 'quenby-exports';
import { MailLabel, RetinaImg } from 'quenby-component-kit';
import { PLUGIN_ID } from './snooze-store';

const HUE = 259;

/** In the mailbox of snoozed mail, when a conversation will be back. */
export function SnoozeMailLabel({ thread }: { readonly thread: Thread }) {
  const isSnoozed = ({ role }: Category) => role === 'snoozed';
  const [shown] = FocusedPerspectiveStore.current().categories();
  if (!shown || !isSnoozed(shown) || !thread.categories.some(isSnoozed)) return null;
  const expiration: Date | null = thread.metadataForPluginId(PLUGIN_ID)?.['expiration'];
  if (!expiration) return null;

  const displayName = (
    <span className="snooze-time">
      <RetinaImg name="icon-snoozed.png" mode={RetinaImg.Mode.ContentIsMask} />
      {DateUtils.format(expiration, DateUtils.DATE_FORMAT_SHORT)}
    </span>
  );
  // Looks like a label, though the account has none of that name.
  const label = { displayName, isLockedCategory: () => true, hue: () => HUE };
  return <MailLabel key={`snooze-message-${thread.id}`} label={label as unknown as Category} />;
}
SnoozeMailLabel.displayName = 'SnoozeMailLabel';
SnoozeMailLabel.containerRequired = false;
