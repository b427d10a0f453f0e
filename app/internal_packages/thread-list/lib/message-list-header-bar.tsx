import { Actions, WorkspaceStore, localized, type Thread } from 'quenby-exports';
import { RetinaImg, RovingTabIndexToolbar, useStores } from 'quenby-component-kit';
import {
  InjectsToolbarButtons,
  ToolbarRole,
  type ThreadToolbarProps,
} from './injects-toolbar-buttons';
import { focusedOrSelectedObservable } from './threads-acted-on';

/** Above the open conversation, where windows have no toolbar of their own. */
function HeaderBar({ items, injectedButtons }: ThreadToolbarProps) {
  const { isCompact, isOverList } = useStores([WorkspaceStore], () => ({
    isCompact: WorkspaceStore.isCompactLayout(),
    isOverList: WorkspaceStore.layoutMode() === 'list',
  }));
  const hasItems = items.length > 0;
  const thread = items.length === 1 ? items[0] : undefined;
  return (
    <div className={isCompact ? 'message-list-header-bar compact' : 'message-list-header-bar'}>
      <div className="row" inert={!hasItems}>
        {hasItems && isOverList && (
          <button
            className="btn btn-toolbar"
            title={localized('Back')}
            aria-label={localized('Back')}
            onClick={() => Actions.popSheet()}
          >
            <RetinaImg
              className="way-back"
              name="sheet-back.png"
              mode={RetinaImg.Mode.ContentIsMask}
              aria-hidden
            />
          </button>
        )}
        <RovingTabIndexToolbar className="actions" label={localized('Mail actions')}>
          {hasItems && !isCompact && (
            <>
              <ReplyVerbs thread={thread} />
              <div className="divider" />
            </>
          )}
          {hasItems && injectedButtons}
        </RovingTabIndexToolbar>
      </div>
      {isCompact && thread && (
        <RovingTabIndexToolbar className="reply-bar" label={localized('Reply')}>
          <ReplyVerbs thread={thread} />
        </RovingTabIndexToolbar>
      )}
    </div>
  );
}
HeaderBar.displayName = 'MessageListHeaderBar';

export const MessageListHeaderBar = InjectsToolbarButtons(HeaderBar, {
  getObservable: focusedOrSelectedObservable,
  extraRoles: [`MessageList:${ToolbarRole}`],
});

/** Nobody can answer several conversations at once. */
function ReplyVerbs({ thread }: { readonly thread: Thread | undefined }) {
  const behavior = 'prefer-existing-if-pristine';
  const verbs = [
    {
      label: localized('Reply'),
      image: 'toolbar-reply.png',
      press: () => Actions.composeReply({ thread, type: 'reply', behavior }),
    },
    {
      label: localized('Reply All'),
      image: 'toolbar-reply-all.png',
      press: () => Actions.composeReply({ thread, type: 'reply-all', behavior }),
    },
    {
      label: localized('Forward'),
      image: 'toolbar-forward.png',
      press: () => Actions.composeForward({ thread }),
    },
  ];
  return verbs.map(({ label, image, press }) => (
    <button
      key={image}
      className="btn btn-toolbar"
      title={label}
      aria-label={label}
      disabled={!thread}
      onClick={press}
    >
      <RetinaImg name={image} mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
      <span className="verb">{label}</span>
    </button>
  ));
}
