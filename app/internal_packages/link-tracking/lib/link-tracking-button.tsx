import {
  APIError,
  QuenbyAPIRequest,
  Tracking,
  localized,
  type DraftEditingSession,
  type EditedDraft,
} from 'quenby-exports';
import { MetadataComposerToggleButton } from 'quenby-component-kit';
import type { LinkTrackingMetadata } from './link-tracking-metadata';

const ENABLED: LinkTrackingMetadata = { tracked: true };

interface LinkTrackingButtonProps {
  readonly draft: EditedDraft;
  readonly session: DraftEditingSession;
}

/** Chooses whether the sender of a draft wants to know who follows its links. */
export function LinkTrackingButton({ draft, session }: LinkTrackingButtonProps) {
  if (draft.plaintext || !Tracking.trackingAvailable(Tracking.LINK_TRACKING_ID)) return <span />;
  return (
    <MetadataComposerToggleButton
      iconName="icon-composer-linktracking.png"
      pluginId={Tracking.LINK_TRACKING_ID}
      pluginName={localized('Link Tracking')}
      metadataEnabledValue={ENABLED}
      errorMessage={errorMessage}
      draft={draft}
      session={session}
    />
  );
}
LinkTrackingButton.displayName = 'LinkTrackingButton';

function errorMessage(error: Error): string {
  if (error instanceof APIError && QuenbyAPIRequest.TimeoutErrorCodes.includes(error.statusCode!)) {
    return localized(
      'Link tracking does not work offline. Please re-enable when you come back online.',
    );
  }
  return localized(
    'Unfortunately, link tracking servers are currently not available. Please try again later. Error: %@',
    error.message,
  );
}
