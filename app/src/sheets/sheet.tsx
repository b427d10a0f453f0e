import { memo, useLayoutEffect } from 'react';
import { Flexbox } from '../components/flexbox';
import { InjectedComponentSet } from '../components/injected-component-set';
import { ResizableRegion } from '../components/resizable-region';
import { useStores } from '../components/use-stores';
import { isEqual } from '../flux/models/utils/equality';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import type { LayoutMode, Sheet as SheetRecord } from '../flux/stores/workspace/sheets';
import { zoomOfPage } from '../platform/page-zoom';
import { ComponentRegistry } from '../registries/component-registry';
import { namesOfColumn } from './column-names';
import { FLEXIBLE, measuredColumns, type SheetColumn } from './sheet-columns';
import { SheetDepthContext } from './sheet-depth-context';
import { shownColumns } from './shown-columns';

export interface SheetProps {
  readonly data: SheetRecord;
  /** 0 for the root sheet. */
  readonly depth: number;
  readonly onColumnSizeChanged?: () => void;
}

/** The columns of one sheet, each with all the components that packages have put there. */
export const Sheet = memo(function Sheet({ data, depth, onColumnSizeChanged }: SheetProps) {
  const { mode, columns, isOnTop } = useStores([WorkspaceStore, ComponentRegistry], () =>
    layoutOf(data),
  );

  useLayoutEffect(() => {
    onColumnSizeChanged?.();
    // Those below another sheet come back with their own width.
    if (!isOnTop) return;
    const width = columns.reduce((sum, { minWidth }) => sum + minWidth, 0);
    AppEnv.setMinimumWidth(width * zoomOfPage());
  });
  const storeWidth = (id: string, width: number | undefined) => {
    if (width !== undefined) AppEnv.storeColumnWidth({ id, width });
    onColumnSizeChanged?.();
  };
  return (
    <SheetDepthContext value={depth}>
      <Flexbox
        direction="row"
        className={`sheet mode-${mode}`}
        data-role="Sheet"
        data-id={data.id}
        style={{ position: 'absolute' }}
      >
        {columns.map((column, index) => (
          <Column
            key={column.location.id}
            column={column}
            index={index}
            mode={mode}
            onResize={width => storeWidth(column.location.id, width)}
          />
        ))}
      </Flexbox>
    </SheetDepthContext>
  );
}, isEqual);

interface ColumnProps {
  readonly column: SheetColumn;
  /** Among those that can be seen: the toolbar finds its place by it. */
  readonly index: number;
  readonly mode: LayoutMode;
  readonly onResize: (width: number | undefined) => void;
}

function Column({ column, index, mode, onResize }: ColumnProps) {
  const { location, minWidth, maxWidth, width, handle } = column;
  const { role, column: label } = namesOfColumn(location.id);
  const marks = {
    className: `column-${location.id}`,
    'data-column': index,
    role,
    'aria-label': label,
  };
  const components = { direction: 'column', matching: { location, mode } } as const;
  if (minWidth === maxWidth || maxWidth >= FLEXIBLE) {
    const size = maxWidth < FLEXIBLE ? { width: maxWidth } : { flex: 1 };
    return (
      <InjectedComponentSet
        {...marks}
        {...components}
        style={{ minWidth, overflow: 'hidden', ...size }}
      />
    );
  }
  return (
    <ResizableRegion
      {...marks}
      handle={handle}
      initialWidth={width}
      minWidth={minWidth}
      maxWidth={maxWidth}
      onResize={onResize}
    >
      <InjectedComponentSet {...components} />
    </ResizableRegion>
  );
}

/** Everything that decides how a sheet looks in this window at the moment. */
function layoutOf(sheet: SheetRecord) {
  const mode = WorkspaceStore.layoutMode();
  return {
    mode,
    isOnTop: WorkspaceStore.topSheet() === sheet,
    columns: measuredColumns(
      shownColumns(sheet),
      location => ComponentRegistry.findComponentsMatching({ location, mode }),
      id => AppEnv.getColumnWidth(id),
    ),
  };
}
