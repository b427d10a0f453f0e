import { AttachmentItem } from 'quenby-component-kit';
import { Actions, AttachmentStore, Platform, type File } from 'quenby-exports';

interface MessageAttachmentsProps {
  readonly files: readonly File[];
  /** How far each file has come, by its id. */
  readonly downloads?: Readonly<Record<string, { readonly state: string } | undefined>>;
  readonly canRemoveAttachments?: boolean;
  /** Only drafts lose attachments. */
  readonly headerMessageId?: string;
}

/** The files that came with a message. */
export default function MessageAttachments(props: MessageAttachmentsProps) {
  const { files, downloads = {}, canRemoveAttachments, headerMessageId } = props;
  const isBrowser = Platform.isBrowser();
  return (
    <div>
      {files.map(file => (
        <AttachmentItem
          key={file.id}
          focusable
          filePath={AttachmentStore.pathForFile(file)}
          download={downloads[file.id]}
          contentType={file.contentType}
          displayName={file.displayName()}
          displaySize={file.displayFileSize()}
          fileIconName={`file-${file.displayExtension()}.png`}
          onPreviewAttachment={
            AttachmentStore.canPreviewFile(file)
              ? () => Actions.fetchAndPreviewFile(file)
              : undefined
          }
          onOpenAttachment={() => (isBrowser ? openInTab(file) : Actions.fetchAndOpenFile(file))}
          onSaveAttachment={() => Actions.fetchAndSaveFile(file)}
          onClick={isBrowser ? () => Actions.fetchAndSaveFile(file) : undefined}
          onRemoveAttachment={
            canRemoveAttachments && headerMessageId
              ? () => Actions.removeAttachment(headerMessageId, file)
              : undefined
          }
        />
      ))}
    </div>
  );
}
MessageAttachments.displayName = 'MessageAttachments';
MessageAttachments.containerRequired = false;

function openInTab(file: File): void {
  const address = AttachmentStore.pathForFile(file);
  if (address) void Platform.shellBridge.openExternal(address);
}
