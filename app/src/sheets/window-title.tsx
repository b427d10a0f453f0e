import { useSyncExternalStore } from 'react';

/** Not every window without a frame has a title: some show at once what they are about. */
const currentTitle = () => (AppEnv.getLoadSettings().title ? document.title : '');

/** A composer is called after its subject, which changes as the person writes. */
function onRenamed(tell: () => void): () => void {
  const renaming = new MutationObserver(tell);
  renaming.observe(document.head, { subtree: true, childList: true, characterData: true });
  const subscription = AppEnv.onWindowPropsReceived(tell);
  return () => {
    renaming.disconnect();
    subscription.dispose();
  };
}

/** What a window without a frame is called, in the middle of its toolbar. */
export function WindowTitle() {
  return (
    <div className="window-title" dir="auto">
      {useSyncExternalStore(onRenamed, currentTitle)}
    </div>
  );
}
WindowTitle.displayName = 'WindowTitle';
