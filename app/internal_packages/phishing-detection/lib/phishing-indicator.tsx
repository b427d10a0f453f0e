import { useStores } from 'quenby-component-kit';
import { MessageStore, localized } from 'quenby-exports';
import { replyElsewhere } from './reply-elsewhere';

/** Warns above a conversation whose answers would go to somebody else than its sender. */
export function PhishingIndicator() {
  const addresses = useStores([MessageStore], () => replyElsewhere(MessageStore.items()[0]));
  if (!addresses) return <span />;
  return (
    <div className="phishing-indicator">
      <b>{localized('This message looks suspicious!')}</b>
      <div className="description">
        {localized(
          'It originates from %@ but replies will go to %@.',
          addresses.from,
          addresses.replyTo,
        )}
      </div>
    </div>
  );
}
PhishingIndicator.displayName = 'PhishingIndicator';
