import { RetinaImg } from 'quenby-component-kit';
import { providerConfigFor } from './setup-providers';

/** Whose mailbox it is about. */
export function HeaderIcon() {
  const { headerIcon, color } = providerConfigFor();
  return (
    <div className="header-icon" style={{ backgroundColor: color }}>
      <RetinaImg name={headerIcon} mode={RetinaImg.Mode.ContentIsMask} />
    </div>
  );
}
