// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import MessageItemContainer, { type MessageItemContainerProps } from './message-item-container';

vi.mock('./message-item', () => ({
  default: ({ pending }: { readonly pending: boolean }) => (pending ? 'on its way' : 'sent'),
}));
vi.mock('quenby-exports', () => ({
  DraftStore: { isSendingDraft: () => true, listen: () => () => {} },
  PoppedOutDrafts: { onPoppedOutDraftsChange: () => () => {} },
}));
afterEach(removeRendered);

it('shows a message as sent that has left from another computer while this one was at it', () => {
  const textOf = (draft: boolean) => {
    const message = { id: String(draft), draft, headerMessageId: 'lunch@example.org' };
    const props = { message } as unknown as MessageItemContainerProps;
    return render(<MessageItemContainer {...props} />).container.textContent;
  };
  expect([true, false].map(textOf)).toEqual(['on its way', 'sent']);
});
