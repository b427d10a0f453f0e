/*
 * Lists the groups, lets one be selected by click or arrow key, and shows a field in place of the
 * name being renamed. Which group is selected or renamed is decided by the owner: the list reports
 * wishes through its callbacks and follows the props. Only a new name goes straight out as an
 * action.
 */
import { NameField, _nameStyleForGroup } from 'quenby-component-kit';
import { Actions, localized, type AccountGroup } from 'quenby-exports';
import { useRef, type KeyboardEvent, type SyntheticEvent } from 'react';

interface GroupListProps {
  readonly groups: readonly AccountGroup[];
  readonly selectedId?: string;
  /** The one whose name is a field. */
  readonly renamedId: string | null;
  readonly onAdd: () => void;
  readonly onSelect: (id: string) => void;
  /**
   * Called after a cancelled renaming as well as a finished one, so the owner can clear
   * `renamedId` in both cases.
   */
  readonly onRenamed: () => void;
}

/** All groups below each other. The arrow keys select the next or the previous one. */
export function GroupList(props: GroupListProps) {
  const { groups, selectedId, renamedId, onSelect } = props;
  // Null while there are no groups, since the list is not drawn then. Its users are handlers of
  // the list and its rows, which exist only along with it.
  const list = useRef<HTMLDivElement>(null);
  const selectByKey = (event: KeyboardEvent) => {
    // Any other key gives `undefined` and passes on untouched.
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    // Stops at both ends instead of wrapping: with three groups, down from index 2 reads
    // `groups[3]`, which is `undefined`. Without a selection the index is -1, so down leads to the
    // first group and up leads nowhere.
    const next = groups[groups.findIndex(({ id }) => id === selectedId) + step];
    if (next) onSelect(next.id);
  };
  // Serves both ways out of the field. The event's type tells whether a key ended the renaming,
  // and the focus returns to the list only then, so that the arrow keys go on working.
  const endRenaming = (event: SyntheticEvent) => {
    props.onRenamed();
    // Else the person has chosen another place already.
    if (event.type === 'keydown') list.current!.focus();
  };
  // A blank name changes nothing and the group keeps its old one, but the field closes all the
  // same.
  const rename = (id: string, typed: string, event: SyntheticEvent) => {
    const name = typed.trim();
    if (name) Actions.updateAccountGroup({ id, name });
    endRenaming(event);
  };
  return (
    <div className="group-list">
      <header>
        <h6>{localized('Groups')}</h6>
        <button className="btn btn-small" onClick={props.onAdd}>
          + {localized('Add')}
        </button>
      </header>
      {groups.length === 0 ? (
        <div className="no-groups">
          <p>{localized('No groups yet.')}</p>
          <p>{localized('Click "+ Add" to create one.')}</p>
        </div>
      ) : (
        <div
          ref={list}
          className="groups"
          role="listbox"
          aria-label={localized('Groups')}
          tabIndex={0}
          onKeyDown={selectByKey}
        >
          {groups.map(group => (
            <div
              key={group.id}
              className={group.id === selectedId ? 'group selected' : 'group'}
              role="option"
              aria-selected={group.id === selectedId}
              style={group.color ? { borderInlineStartColor: group.color } : undefined}
              onClick={() => onSelect(group.id)}
            >
              {group.id === renamedId ? (
                <NameField
                  aria-label={localized('Group name')}
                  defaultValue={group.name}
                  commitsOnBlur
                  onCommit={(name, event) => rename(group.id, name, event)}
                  onCancel={endRenaming}
                />
              ) : (
                <GroupEntry group={group} />
              )}
            </div>
          ))}
        </div>
      )}
    </div>
  );
}

function GroupEntry({ group }: { readonly group: AccountGroup }) {
  // Only 1 has a text of its own, so an empty group reads "0 accounts".
  const { length } = group.accountIds;
  return (
    <>
      <div className="group-name" dir="auto" style={_nameStyleForGroup(group)}>
        {group.name}
      </div>
      <div className="member-count">
        {length === 1 ? localized('1 account') : localized('%@ accounts', length)}
      </div>
    </>
  );
}
