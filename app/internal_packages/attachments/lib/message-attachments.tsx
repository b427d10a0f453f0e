import { AttachmentItem, pressable, useStores } from 'quenby-component-kit';
import {
  Actions,
  AttachmentStore,
  AwaitedFilesStore,
  DoubleClicks,
  Platform,
  imageTypeForPreview,
  localized,
  type File,
} from 'quenby-exports';
import { useState, type MouseEvent } from 'react';

interface MessageAttachmentsProps {
  readonly files: readonly File[];
  /** How far each file has come, by its id. */
  readonly downloads?: Readonly<Record<string, { readonly state: string } | undefined>>;
  readonly canRemoveAttachments?: boolean;
  /** Only drafts lose attachments. */
  readonly headerMessageId?: string;
}

/** Thousands at once would hold up the window for seconds. */
const MOST_AT_ONCE = 100;

/** The files that came with a message. */
export default function MessageAttachments(props: MessageAttachmentsProps) {
  const { files, downloads = {}, canRemoveAttachments, headerMessageId } = props;
  const isBrowser = Platform.isBrowser();
  const [showsAll, setShowsAll] = useState(false);
  const shown = showsAll ? files : files.slice(0, MOST_AT_ONCE);
  const awaited = useStores([AwaitedFilesStore], () =>
    shown.map(({ id }) => id).filter(id => AwaitedFilesStore.has(id)),
  );
  return (
    <div>
      {shown.map(file => (
        <AttachmentItem
          key={file.id}
          focusable
          aria-busy={awaited.includes(file.id)}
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
          onClick={isBrowser || isPicture(file) ? event => showOrSave(file, event) : undefined}
          onRemoveAttachment={
            canRemoveAttachments && headerMessageId
              ? () => Actions.removeAttachment(headerMessageId, file)
              : undefined
          }
        />
      ))}
      {shown.length < files.length && (
        <a className="further-attachments" {...pressable(() => setShowsAll(true))}>
          {localized('Show All')}
        </a>
      )}
    </div>
  );
}
MessageAttachments.displayName = 'MessageAttachments';
MessageAttachments.containerRequired = false;

/** Other files may be forms, which two clicks open in the program that fills them in. */
const isPicture = (file: File) => imageTypeForPreview(file).startsWith('image/');

/** On attachments alone: the first half of a double tap may have missed one that was still moving. */
const presses = new DoubleClicks();

/** The eye beside the name is small for fingers, and what is shown can be saved from there. */
function showOrSave(file: File, press: MouseEvent): void {
  if (presses.firstHalfOf(press)) return;
  const isShown = !Platform.isBrowser() || matchMedia('(hover: none)').matches;
  if (isShown && AttachmentStore.canPreviewFile(file)) Actions.fetchAndPreviewFile(file);
  else Actions.fetchAndSaveFile(file);
}

function openInTab(file: File): void {
  const address = AttachmentStore.pathForFile(file);
  if (address) void Platform.shellBridge.openExternal(address);
}
