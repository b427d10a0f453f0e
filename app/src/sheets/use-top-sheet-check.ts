import { useContext } from 'react';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import { SheetDepthContext } from './sheet-depth-context';

/**
 * Gives a test of whether the component's sheet lies on top. Shortcuts also reach the sheets below it,
 * and would act on what nobody sees.
 */
export function useTopSheetCheck(): () => boolean {
  const depth = useContext(SheetDepthContext);
  return () => WorkspaceStore.sheetStack().length === depth + 1;
}
