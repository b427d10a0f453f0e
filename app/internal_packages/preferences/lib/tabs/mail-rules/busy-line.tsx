import { RetinaImg } from 'quenby-component-kit';

/** Says what is going on. */
export function BusyLine({ text }: { readonly text: string }) {
  return (
    <p className="busy-line" role="status">
      <RetinaImg name="inline-loading-spinner.gif" style={{ width: 14, height: 14 }} />
      {text}
    </p>
  );
}
