// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { File } from '../../../src/flux/models/file';
import { AttachmentsArea } from './attachments-area';

// The path plays no part in the name, so an empty one will do.
vi.mock('quenby-exports', () => ({ AttachmentStore: { pathForFile: () => '' } }));
// Draws nothing but the name, so the text of the container is exactly what the test compares.
vi.mock('quenby-component-kit', () => ({
  AttachmentItem: ({ displayName }: { readonly displayName: string }) => <i>{displayName}</i>,
}));
afterEach(removeRendered);

it('names the file of an invitation that is passed on, as it will reach others', () => {
  // The file has no name of its own, so the shown one has to come from its type.
  const files = [new File({ id: 'a', filename: '', contentType: 'text/calendar' })];
  const { container } = render(<AttachmentsArea draft={{ headerMessageId: 'x', files }} />);
  expect(container.textContent).toBe('Event.ics');
});
