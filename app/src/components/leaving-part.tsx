import { useContext, type HTMLAttributes } from 'react';
import { SheetDepthContext } from '../sheets/sheet-depth-context';

interface LeavingPartProps extends HTMLAttributes<HTMLDivElement> {
  readonly isLeaving: boolean;
}

/** In no stack of sheets. */
const NOWHERE = -1;

/**
 * Around buttons that may stay a moment longer, so that their exit can be seen. By then neither clicks nor
 * shortcuts reach them: they would act on what is no longer selected.
 */
export function LeavingPart({ isLeaving, ...attributes }: LeavingPartProps) {
  const depth = useContext(SheetDepthContext);
  return (
    <SheetDepthContext value={isLeaving ? NOWHERE : depth}>
      <div {...attributes} inert={isLeaving} />
    </SheetDepthContext>
  );
}
