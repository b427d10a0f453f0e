import {
  BindGlobalCommands,
  EmptyListState,
  FluxContainer,
  FocusContainer,
  MultiselectList,
  useStores,
} from 'quenby-component-kit';
import { Actions, DOMUtils, FocusedContentStore, WorkspaceStore, localized } from 'quenby-exports';
import { columns } from './draft-list-columns';
import { DraftListStore } from './draft-list-store';
import type { ListedDraft } from './listed-draft';

/** The style sheets of telephones set another one. */
const rowHeight = () => DOMUtils.getWorkspaceCssNumberProperty('draft-list-item-height', 39);
const STORES = [DraftListStore];
const stateOfList = () => ({ dataSource: DraftListStore.dataSource() });

/** Every draft, the newest first. */
export function DraftList() {
  const itemHeight = useStores([WorkspaceStore], rowHeight);
  return (
    <BindGlobalCommands commands={{ 'core:focus-item': openAtCursor }}>
      <FluxContainer stores={STORES} getStateFromStores={stateOfList}>
        <FocusContainer collection="draft">
          <MultiselectList<ListedDraft>
            className="draft-list"
            ariaLabel={localized('Drafts')}
            columns={columns}
            itemHeight={itemHeight}
            itemPropsProvider={rowProperties}
            EmptyComponent={EmptyListState}
            keymapHandlers={commands}
            onClick={openByTap}
            onDoubleClick={open}
          />
        </FocusContainer>
      </FluxContainer>
    </BindGlobalCommands>
  );
}
DraftList.displayName = 'DraftList';
DraftList.containerRequired = false;

export function destroySelectedDrafts(): void {
  for (const draft of DraftListStore.dataSource().selection.items()) Actions.destroyDraft(draft);
}

const commands = {
  'core:delete-item': destroySelectedDrafts,
  'core:gmail-remove-from-view': destroySelectedDrafts,
  'core:remove-from-view': destroySelectedDrafts,
};

function rowProperties({ uploadTaskId }: ListedDraft) {
  return { className: uploadTaskId ? 'sending' : '' };
}

/** Enter does for the keyboard what a double click does. */
function openAtCursor(): void {
  const id = FocusedContentStore.keyboardCursorId('draft');
  const draft = id && DraftListStore.dataSource().getById(id);
  if (draft) open(draft);
}

/** On small screens, where nobody taps twice. */
function openByTap(draft: ListedDraft): void {
  if (WorkspaceStore.isSidebarDrawer()) open(draft);
}

function open({ headerMessageId, uploadTaskId }: ListedDraft): void {
  if (!uploadTaskId) Actions.composePopoutDraft(headerMessageId);
}
