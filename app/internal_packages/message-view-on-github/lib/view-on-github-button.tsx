/*
 * Draws a toolbar button for the address that GithubStore holds. A click and the github:open
 * command run the same function, which hands that address to the shell bridge.
 */
import { KeyCommandsRegion, RetinaImg, useStores } from 'quenby-component-kit';
import { Platform, localized, type Thread } from 'quenby-exports';
import GithubStore from './github-store';

interface ViewOnGithubButtonProps {
  /** What the toolbar acts on. */
  readonly items: readonly Thread[];
}

/** Leads from a notification to the page that it is about. */
export default function ViewOnGithubButton({ items }: ViewOnGithubButtonProps) {
  const link = useStores([GithubStore], () => GithubStore.link());
  // The link belongs to the open conversation, but the toolbar may act on several threads or none.
  // Then neither the button nor the handler of the command is there.
  if (items.length !== 1 || !link) return null;
  const label = localized('Visit Thread on GitHub');
  const open = () => void Platform.shellBridge.openExternal(link);
  return (
    <KeyCommandsRegion globalHandlers={{ 'github:open': open }}>
      <button
        className="btn btn-toolbar btn-view-on-github"
        title={label}
        aria-label={label}
        onClick={open}
      >
        <RetinaImg
          url="quenby://message-view-on-github/assets/github@2x.png"
          mode={RetinaImg.Mode.ContentIsMask}
          aria-hidden
        />
      </button>
    </KeyCommandsRegion>
  );
}
ViewOnGithubButton.displayName = 'ViewOnGithubButton';
ViewOnGithubButton.containerRequired = false;
