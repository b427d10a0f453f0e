import { WorkspaceStore, useTopSheetCheck, type Thread } from 'quenby-exports';
import { InjectedComponentSet, ListensToObservable, useStores } from 'quenby-component-kit';
import { type ComponentType, type ReactNode } from 'react';
import type { Observable } from 'rxjs';
import { ThreadListStore } from './thread-list-store';

/** What packages register a button under to have it in every toolbar for conversations. */
export const ToolbarRole = 'ThreadActionsToolbarButton';

export interface ThreadToolbarProps {
  /** The conversations that the buttons act on. */
  readonly items: readonly Thread[];
  readonly selection: ReturnType<typeof ThreadListStore.dataSource>['selection'];
  readonly injectedButtons: ReactNode;
}

interface Options {
  /** The selected conversations, when nothing else is said. */
  readonly getObservable?: () => Observable<readonly Thread[]>;
  /** For buttons that belong into this kind of toolbar only. */
  readonly extraRoles?: readonly string[];
}

const NO_THREADS: readonly Thread[] = [];

/** Gives a toolbar the buttons of all packages, and these the conversations to act on. */
export function InjectsToolbarButtons(
  ToolbarComponent: ComponentType<ThreadToolbarProps> & { readonly displayName?: string },
  { getObservable = () => ThreadListStore.selectionObservable(), extraRoles = [] }: Options = {},
) {
  const matching = { roles: [ToolbarRole, ...extraRoles] };
  const WithButtons = ({ items: threads }: { readonly items: readonly Thread[] }) => {
    // A shortcut must not reach what lies under the sheet that the person sees.
    const items = useStores([WorkspaceStore], useTopSheetCheck()) ? threads : NO_THREADS;
    const { selection } = ThreadListStore.dataSource();
    const exposedProps = { items, thread: items[0], selection };
    return (
      <ToolbarComponent
        items={items}
        selection={selection}
        injectedButtons={
          <InjectedComponentSet
            className="thread-actions"
            matching={matching}
            exposedProps={exposedProps}
          />
        }
      />
    );
  };
  return ListensToObservable<readonly Thread[]>(
    Object.assign(WithButtons, {
      displayName: ToolbarComponent.displayName,
      containerRequired: false,
    }),
    { getObservable, getStateFromObservable: items => ({ items: items ?? NO_THREADS }) },
  );
}
