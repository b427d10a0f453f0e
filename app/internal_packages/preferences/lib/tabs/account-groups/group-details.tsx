/*
 * Shows one group with its name, look and members, and asks before deleting it. Renaming is left
 * to the owner through `onRename`, while deleting goes out as an action from here.
 */
import { _nameStyleForGroup } from 'quenby-component-kit';
import { Actions, Platform, localized, type AccountGroup } from 'quenby-exports';
import { GroupLook } from './group-look';
import { GroupMembers } from './group-members';

interface GroupDetailsProps {
  readonly group: AccountGroup;
  readonly onRename: () => void;
}

/** What can be done with one group. */
export function GroupDetails({ group, onRename }: GroupDetailsProps) {
  return (
    <div className="group-details">
      <header>
        <h2 dir="auto" style={_nameStyleForGroup(group)}>
          {group.name}
        </h2>
        <button className="btn btn-small" onClick={onRename}>
          {localized('Rename')}
        </button>
        <button
          className="btn btn-small btn-danger-outline"
          onClick={() => void deleteGroup(group)}
        >
          {localized('Delete')}
        </button>
      </header>
      <GroupLook group={group} />
      <GroupMembers group={group} />
    </div>
  );
}

/**
 * Takes the id and name at the click, so the answer concerns that group even if another is
 * selected meanwhile.
 */
async function deleteGroup({ id, name }: AccountGroup): Promise<void> {
  const question = localized('Are you sure you want to delete the group "%@"?', name);
  const isWanted = Platform.isBrowser() ? window.confirm(question) : await isConfirmed(question);
  if (isWanted) Actions.deleteAccountGroup({ id });
}

/**
 * Button 1, Cancel, is both the default and the answer to Escape, so a hasty key keeps the group.
 */
async function isConfirmed(question: string): Promise<boolean> {
  const { response } = await Platform.dialogBridge.showMessageBox({
    type: 'warning',
    message: localized('Delete Group'),
    detail: question,
    buttons: [localized('Delete'), localized('Cancel')],
    defaultId: 1,
    cancelId: 1,
  });
  // The response is an index into `buttons`, where 0 is Delete. Whoever reorders them has to adapt
  // this and both ids above.
  return response === 0;
}
