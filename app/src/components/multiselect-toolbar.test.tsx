// @vitest-environment jsdom
import { useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { useTopSheetCheck } from '../sheets/use-top-sheet-check';
import { MultiselectToolbar } from './multiselect-toolbar';

vi.mock('../flux/stores/workspace-store', () => ({
  WorkspaceStore: { sheetStack: () => ['Threads'] },
}));
vi.mock('../platform/back-button', () => ({ closeByGoingBack: () => undefined }));
afterEach(removeRendered);

it('lets no shortcut act on what was selected while it goes', () => {
  let isInReach = () => false;
  function Archive() {
    const check = useTopSheetCheck();
    // As shortcuts are bound.
    [isInReach] = useState(() => check);
    return <button>Archive</button>;
  }
  const toolbar = (selectionCount: number) => (
    <MultiselectToolbar
      selectionCount={selectionCount}
      collection="thread"
      toolbarElement={<Archive />}
      onClearSelection={() => {}}
    />
  );
  const { container, draw } = render(toolbar(2));
  expect(isInReach()).toBe(true);
  draw(toolbar(0));
  expect(container.textContent).toContain('Archive');
  expect(isInReach()).toBe(false);
});
