import { memo, useLayoutEffect, useRef } from 'react';
import { InjectedComponentErrorBoundary } from '../components/injected-component-error-boundary';
import { RovingTabIndexToolbar } from '../components/roving-tab-index-toolbar';
import { useStores } from '../components/use-stores';
import { isEqual } from '../flux/models/utils/equality';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import type { Sheet } from '../flux/stores/workspace/sheets';
import { isRTL } from '../intl';
import {
  ComponentRegistry,
  type Location,
  type RegisteredComponent,
} from '../registries/component-registry';
import { namesOfColumn } from './column-names';
import { SheetDepthContext } from './sheet-depth-context';
import { shownColumns } from './shown-columns';
import { ToolbarBack } from './toolbar-back';
import { ToolbarMenuControl } from './toolbar-menu-control';
import { placeAboveColumns } from './toolbar-placement';
import { ToolbarWindowControls } from './toolbar-window-controls';
import { WindowTitle } from './window-title';

export interface ToolbarProps {
  readonly data: Sheet;
  readonly depth: number;
}

/** One toolbar for each column of a sheet, right above it. */
export const Toolbar = memo(function Toolbar(props: ToolbarProps) {
  const { data, depth } = props;
  const element = useRef<HTMLDivElement>(null);
  const { mode, columns } = useStores([WorkspaceStore, ComponentRegistry], () =>
    contentOf(data, depth),
  );
  const recomputeLayout = () => {
    if (element.current) placeAboveColumns(element.current, depth);
  };
  useLayoutEffect(() => {
    // The sheet below is only complete when this drawing has ended.
    const frame = requestAnimationFrame(recomputeLayout);
    window.addEventListener('resize', recomputeLayout);
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener('resize', recomputeLayout);
    };
  });
  return (
    <SheetDepthContext value={depth}>
      <div ref={element} className={`sheet-toolbar-container mode-${mode}`} data-id={data.id}>
        {columns.map(({ name, components }, index) => (
          <div
            // The last one stays when a column comes or goes: so does the button that did it, with the focus.
            key={index === columns.length - 1 ? 'last' : index}
            className={`toolbar-${name}`}
            data-column={index}
            style={{ position: 'absolute', height: '100%', display: 'none' }}
          >
            <RovingTabIndexToolbar className="item-container" label={namesOfColumn(name).toolbar}>
              {components.map(Item => (
                <InjectedComponentErrorBoundary key={Item.displayName}>
                  <Item {...props} />
                </InjectedComponentErrorBoundary>
              ))}
              <div className="item-spacer" style={{ order: -50 }} />
              <div className="item-spacer" style={{ order: 50 }} />
            </RovingTabIndexToolbar>
          </div>
        ))}
      </div>
    </SheetDepthContext>
  );
}, isEqual);

interface ColumnContent {
  readonly name: string;
  readonly components: readonly RegisteredComponent[];
}

function contentOf(sheet: Sheet, depth: number) {
  const mode = WorkspaceStore.layoutMode();
  const componentsAt = (location: Location) =>
    ComponentRegistry.findComponentsMatching({ location, mode });
  const columns = shownColumns(sheet).map(({ id, Toolbar }) => ({
    name: id,
    components: componentsAt(Toolbar),
  }));
  const [first, last] = [columns[0], columns.at(-1)];
  if (first && last) {
    const { Left, Right } = WorkspaceStore.Sheet.Global!.Toolbar;
    first.components.push(...componentsAt(Left), ...componentsAt(sheet.Toolbar.Left));
    if (depth > 0) first.components.push(ToolbarBack);
    last.components.push(...componentsAt(Right), ...componentsAt(sheet.Toolbar.Right));
    if (mode === 'popout') first.components.push(WindowTitle);
  }
  return { mode, columns: columns as readonly ColumnContent[] };
}

const { Left, Right } = WorkspaceStore.Sheet.Global!.Toolbar;
ComponentRegistry.register(ToolbarWindowControls, { location: isRTL ? Right : Left });
ComponentRegistry.register(ToolbarMenuControl, { location: isRTL ? Left : Right });
