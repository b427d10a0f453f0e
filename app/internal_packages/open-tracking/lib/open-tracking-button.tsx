import {
  APIError,
  QuenbyAPIRequest,
  Tracking,
  localized,
  type DraftEditingSession,
  type EditedDraft,
} from 'quenby-exports';
import { MetadataComposerToggleButton } from 'quenby-component-kit';
import type { OpenTrackingMetadata } from './open-tracking-metadata';

const ENABLED: OpenTrackingMetadata = { open_count: 0, open_data: [] };

interface OpenTrackingButtonProps {
  readonly draft: EditedDraft;
  readonly session: DraftEditingSession;
}

/** Chooses whether the sender of a draft wants to know who opens it. */
export function OpenTrackingButton({ draft, session }: OpenTrackingButtonProps) {
  if (draft.plaintext || !Tracking.trackingAvailable(Tracking.OPEN_TRACKING_ID)) return <span />;
  return (
    <MetadataComposerToggleButton
      iconUrl="quenby://open-tracking/assets/icon-composer-eye@2x.png"
      pluginId={Tracking.OPEN_TRACKING_ID}
      pluginName={localized('Open Tracking')}
      metadataEnabledValue={ENABLED}
      errorMessage={errorMessage}
      draft={draft}
      session={session}
    />
  );
}
OpenTrackingButton.displayName = 'OpenTrackingButton';
OpenTrackingButton.containerRequired = false;

function errorMessage(error: Error): string {
  if (error instanceof APIError && QuenbyAPIRequest.TimeoutErrorCodes.includes(error.statusCode!)) {
    return localized(
      'Open tracking does not work offline. Please re-enable when you come back online.',
    );
  }
  return localized(
    'Unfortunately, open tracking is currently not available. Please try again later. Error: %@',
    error.message,
  );
}
