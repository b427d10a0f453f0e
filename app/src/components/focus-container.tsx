/*
 * Reads the focus and the cursor of one collection from the store and hands them to the child
 * through a `FluxContainer`, along with two functions that send changes back as actions. The store
 * then tells the container, which reads again.
 */
import { useCallback, type ReactElement } from 'react';
import { Actions } from '../flux/actions';
import type { Model } from '../flux/models/model';
import { FocusedContentStore } from '../flux/stores/focused-content-store';
import { FluxContainer } from './flux-container';

export interface FocusContainerProps {
  /** "thread", "draft", "contact": whose focus the child follows. */
  readonly collection: string;
  readonly children: ReactElement<any>;
  readonly [forChild: string]: any;
}

/**
 * One array for all renders: a new one each time would make `FluxContainer` subscribe again.
 */
const STORES = [FocusedContentStore];

export const focusIn = (collection: string) => ({
  focused: FocusedContentStore.focused(collection),
  focusedId: FocusedContentStore.focusedId(collection),
  keyboardCursor: FocusedContentStore.keyboardCursor(collection),
  keyboardCursorId: FocusedContentStore.keyboardCursorId(collection),
});

/** Gives its child what is open in a collection, where the cursor is, and how to change both. */
export function FocusContainer({ collection, ...others }: FocusContainerProps) {
  // The function stays the same until the collection changes, and only then are the values read
  // anew for that reason.
  const getStateFromStores = useCallback(
    () => ({
      ...focusIn(collection),
      onFocusItem: (item: Model | null) => Actions.setFocus({ collection, item }),
      onSetCursorPosition: (item: Model | null) => Actions.setCursorPosition({ collection, item }),
    }),
    [collection],
  );
  const { children, ...forChild } = others;
  return (
    <FluxContainer
      {...forChild}
      collection={collection}
      stores={STORES}
      getStateFromStores={getStateFromStores}
    >
      {children}
    </FluxContainer>
  );
}
FocusContainer.displayName = 'FocusContainer';
