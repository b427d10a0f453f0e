import { useContext, useLayoutEffect, useRef } from 'react';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import { SheetDepthContext } from './sheet-depth-context';

/**
 * Gives a test of whether the component's sheet lies on top. Shortcuts also reach the sheets below it,
 * and would act on what nobody sees.
 */
export function useTopSheetCheck(): () => boolean {
  const depth = useContext(SheetDepthContext);
  // Shortcuts are often bound once, with the first test.
  const latest = useRef(depth);
  useLayoutEffect(() => {
    latest.current = depth;
  });
  return () => WorkspaceStore.sheetStack().length === latest.current + 1;
}
