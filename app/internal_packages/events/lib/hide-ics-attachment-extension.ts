import {
  bestICSAttachment,
  isShownInvitation,
  MessageViewExtension,
  type File,
  type Message,
} from 'quenby-exports';

const CALENDAR_TYPES = ['application/ics', 'text/calendar'];

/** Programs send an invitation twice, as a part of the text and as a file. The card shows it. */
export class HideICSAttachmentExtension extends MessageViewExtension {
  static override filterMessageFiles({
    message,
    files,
  }: {
    message: Message;
    files: readonly File[];
  }) {
    const shown = bestICSAttachment(message.files);
    if (!shown || !isShownInvitation(shown)) return files;
    return files.filter(
      ({ size, contentType }) => size !== shown.size || !CALENDAR_TYPES.includes(contentType ?? ''),
    );
  }
}
