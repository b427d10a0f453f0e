import { RetinaImg } from 'quenby-component-kit';

/** Lies over the figures while they are not there yet. */
export function LoadingCover({ active }: { readonly active: boolean }) {
  return (
    <div className={`loading-cover${active ? ' active' : ''}`} aria-busy={active}>
      <div className="picture">
        <RetinaImg name="activity-loading-mask.png" mode={RetinaImg.Mode.ContentIsMask} />
      </div>
    </div>
  );
}
LoadingCover.displayName = 'LoadingCover';
