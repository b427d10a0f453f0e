/*
 * Lists the files of a draft, each with its name, size and icon and a way to remove it. Files with
 * a content id are left out, because they are shown within the text.
 */
import { AttachmentItem } from 'quenby-component-kit';
import { Actions, AttachmentStore, type Message } from 'quenby-exports';

interface AttachmentsAreaProps {
  /**
   * Asks for no more than these two, so a caller, such as a test, can pass a plain object instead
   * of a whole message.
   */
  readonly draft: Pick<Message, 'headerMessageId' | 'files'>;
}

/** The files that go along with a draft, apart from pictures within its text. */
export function AttachmentsArea({ draft: { headerMessageId, files } }: AttachmentsAreaProps) {
  return (
    <div className="attachments-area">
      {files
        .filter(({ contentId }) => !contentId)
        .map(file => (
          <AttachmentItem
            key={file.id}
            className="file-upload"
            draggable={false}
            filePath={AttachmentStore.pathForFile(file)}
            displayName={file.displayName()}
            displaySize={file.displayFileSize()}
            fileIconName={`file-${file.displayExtension()}.png`}
            onRemoveAttachment={() => Actions.removeAttachment(headerMessageId, file)}
          />
        ))}
    </div>
  );
}
AttachmentsArea.displayName = 'AttachmentsArea';
