import { WorkspaceStore } from 'quenby-exports';
import { InjectedComponentSet, ResizableRegion } from 'quenby-component-kit';

const USUAL_HEIGHT = 400;
const LEAST_HEIGHT = 100;

/** The list above the open conversation, with a border that can be dragged. */
export function ThreadListVertical() {
  const { MessageList } = WorkspaceStore.Location;
  const inSplit = { mode: 'split' };
  return (
    <>
      <ResizableRegion
        className="thread-list-vertical-region"
        handle={ResizableRegion.Handle.Bottom}
        minHeight={LEAST_HEIGHT}
        initialHeight={AppEnv.getThreadListVerticalHeight() ?? USUAL_HEIGHT}
        onResize={height => AppEnv.storeThreadListVerticalHeight(height!)}
      >
        <InjectedComponentSet matching={{ role: 'ThreadList' }} direction="column" />
      </ResizableRegion>
      <div className="thread-list-vertical">
        <InjectedComponentSet
          className="sheet-toolbar"
          matching={{ location: MessageList!.Toolbar, ...inSplit }}
          height="auto"
        />
        <InjectedComponentSet
          matching={{ location: MessageList!, ...inSplit }}
          direction="column"
        />
      </div>
    </>
  );
}
ThreadListVertical.displayName = 'ThreadListVertical';
ThreadListVertical.containerRequired = false;
