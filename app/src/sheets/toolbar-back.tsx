import { RetinaImg } from '../components/retina-img';
import { useStores } from '../components/use-stores';
import { Actions } from '../flux/actions';
import { hub } from '../global/hub';
import { localized } from '../intl';

/** Leads from a sheet back to the one below it. */
export function ToolbarBack() {
  const { FocusedPerspectiveStore } = hub();
  const name = useStores([FocusedPerspectiveStore], () =>
    nameOfPerspective(FocusedPerspectiveStore.current()?.name),
  );
  return (
    <button
      className="item-back"
      title={localized('Return to %@', name)}
      style={{ order: -999 }}
      onClick={() => Actions.popSheet()}
    >
      <RetinaImg className="way-back" name="sheet-back.png" mode={RetinaImg.Mode.ContentIsMask} />
      <div className="item-back-title">{name}</div>
    </button>
  );
}
ToolbarBack.displayName = 'ToolbarBack';

function nameOfPerspective(name: string | undefined): string {
  if (name === 'INBOX') return localized('Inbox');
  return name || localized('All Mail');
}
