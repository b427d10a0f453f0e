import { InjectedComponentSet, MultiselectToolbar } from 'quenby-component-kit';
import { DraftListStore } from './draft-list-store';
import { useSelectedDrafts } from './use-selected-drafts';

const BUTTONS = { role: 'DraftActionsToolbarButton' };

/** Over the list while drafts are selected in it. */
export function DraftListToolbar() {
  const items = useSelectedDrafts();
  const { selection } = DraftListStore.dataSource();
  return (
    <MultiselectToolbar
      collection="draft"
      selectionCount={items.length}
      toolbarElement={
        <InjectedComponentSet matching={BUTTONS} exposedProps={{ selection, items }} />
      }
      onClearSelection={() => selection.clear()}
    />
  );
}
DraftListToolbar.displayName = 'DraftListToolbar';
