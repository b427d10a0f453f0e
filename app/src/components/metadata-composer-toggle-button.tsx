/*
 * Shows a toolbar button whose state is read from the draft's metadata and not kept here. A click
 * stores the choice as the plug-in's default and then writes or clears the metadata through the
 * session; the button changes once it is drawn with the updated draft. On mounting, the stored
 * default is applied to a draft that lacks the value. A failure in either case resets the default
 * and shows a dialog.
 */
import { useEffect } from 'react';
import { APIError } from '../flux/errors';
import { isEqual } from '../flux/models/utils/equality';
import { QuenbyAPIRequest } from '../flux/quenby-api-request';
import type { DraftEditingSession, EditedDraft } from '../flux/stores/draft-editing-session';
import { localized } from '../intl';
import { RetinaImg } from './retina-img';

interface MetadataComposerToggleButtonProps {
  readonly pluginId: string;
  readonly pluginName: string;
  /** What the plug-in keeps on a draft for which it is on. It may add more to it. */
  readonly metadataEnabledValue: object;
  readonly errorMessage: (error: Error) => string;
  readonly draft: EditedDraft;
  readonly session: DraftEditingSession;
  /** Wins over the name. */
  readonly iconUrl?: string;
  readonly iconName?: string;
}

/** Turns a plug-in on or off for one draft, and remembers the choice for the next ones. */
export function MetadataComposerToggleButton(props: MetadataComposerToggleButtonProps) {
  const { pluginId, pluginName, metadataEnabledValue, draft, session, iconUrl, iconName } = props;
  const defaultOn = `plugins.${pluginId}.defaultOn`;
  const isOn = isEnabled(draft.metadataForPluginId(pluginId), metadataEnabledValue);

  // Off is written as `null`. If the change throws, the default becomes `false`, so that later
  // drafts do not run into the same failure as they open.
  const turn = (on: boolean) => {
    try {
      session.changes.addPluginMetadata(pluginId, on ? metadataEnabledValue : null);
    } catch (error) {
      AppEnv.config.set(defaultOn, false);
      tell(error as Error, props.errorMessage(error as Error));
    }
  };
  // Runs once per mount, so a later click to turn the plug-in off is not undone. A setting that
  // was never stored is not `false` and therefore counts as on.
  useEffect(() => {
    if (!isOn && AppEnv.config.get(defaultOn) !== false) turn(true);
  }, []);

  const press = () => {
    // Stored before the change is tried: the failure branch of `turn` has to write last for its
    // `false` to remain.
    AppEnv.config.set(defaultOn, !isOn);
    turn(!isOn);
  };
  const label = isOn ? localized('Disable %@', pluginName) : localized('Enable %@', pluginName);
  return (
    <button
      type="button"
      className={isOn ? 'btn btn-toolbar btn-enabled' : 'btn btn-toolbar'}
      tabIndex={-1}
      title={label}
      aria-label={label}
      aria-pressed={isOn}
      onClick={press}
    >
      <RetinaImg url={iconUrl} name={iconName} mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
    </button>
  );
}
MetadataComposerToggleButton.displayName = 'MetadataComposerToggleButton';

/**
 * Compares only the keys of `enabled` and ignores others in the value. With `{ count: 0 }`
 * expected, `{ count: 0, token: 't' }` is on and `{ count: 2 }` is off.
 */
function isEnabled(value: Readonly<Record<string, unknown>> | null, enabled: object): boolean {
  if (!value) return false;
  return Object.entries(enabled).every(([key, wanted]) => isEqual(value[key], wanted));
}

function tell(error: Error, message: string): void {
  const status = error instanceof APIError ? error.statusCode : undefined;
  // Errors that did not come from the API are reported, and so is status 400. Other API errors are
  // only shown to the person.
  if (!(error instanceof APIError) || status === 400) AppEnv.reportError(error);
  const isOffline =
    error instanceof APIError && QuenbyAPIRequest.TimeoutErrorCodes.includes(status!);
  const title = isOffline ? localized('Offline') : localized('Error');
  void AppEnv.showErrorDialog({ title, message });
}
