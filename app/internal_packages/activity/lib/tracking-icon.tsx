import { RetinaImg } from 'quenby-component-kit';

/** As large as the text beside it. */
export function TrackingIcon({ name }: { readonly name: string }) {
  return <RetinaImg className="tracking-icon" name={name} mode={RetinaImg.Mode.ContentPreserve} />;
}
