import { RetinaImg } from 'quenby-component-kit';
import { Platform, localized } from 'quenby-exports';
import { destroySelectedDrafts } from './draft-list';
import { DraftListStore } from './draft-list-store';
import { useSelectedDrafts } from './use-selected-drafts';

/** In the browser, where there is no toolbar above the list. */
export function DraftListHeaderBar() {
  return Platform.isBrowser() ? <HeaderBar /> : null;
}
DraftListHeaderBar.displayName = 'DraftListHeaderBar';

function HeaderBar() {
  const { length: count } = useSelectedDrafts();
  const clear = () => DraftListStore.dataSource().selection.clear();
  if (count === 0) {
    return (
      <div className="thread-list-header-bar draft-list-header-bar">
        <span className="title">{localized('Drafts')}</span>
        <span className="hint">{localized('Double-click a draft to open it')}</span>
      </div>
    );
  }
  return (
    <div className="thread-list-header-bar draft-list-header-bar has-selection">
      <span className="title">
        {count === 1 ? localized('1 draft selected') : localized('%@ drafts selected', count)}
      </span>
      <button
        className="btn btn-icon"
        title={localized('Delete')}
        aria-label={localized('Delete')}
        onClick={() => {
          destroySelectedDrafts();
          clear();
        }}
      >
        <RetinaImg name="icon-composer-trash.png" mode={RetinaImg.Mode.ContentIsMask} />
      </button>
      <button className="btn btn-toolbar" onClick={clear}>
        {localized('Clear selection')}
      </button>
    </div>
  );
}
