import type { File } from '../flux/models/file';
import type { Message } from '../flux/models/message';

/** Changes how messages are shown. An extension overrides the hooks that it needs. */
export class MessageViewExtension {
  /** May change the message's body. The message is a copy that is only shown. */
  static formatMessageBody(_shown: { message: Message }): void {}

  static renderedMessageBodyIntoDocument(_rendered: {
    document: Document;
    message: Message;
    iframe: HTMLIFrameElement;
  }): void {}

  /** The attachments to be listed, out of those that the body does not show. */
  static filterMessageFiles({ files }: { message: Message; files: readonly File[] }) {
    return files;
  }
}
