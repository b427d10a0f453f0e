import { MessageViewExtension, RemoteContentPolicy, type Message } from 'quenby-exports';
import { AutoloadImagesStore } from './autoload-images-store';
import { withoutRemoteContent } from './remote-content';

/** Takes out what would load, and has the message shown in a frame that refuses the rest. */
export class AutoloadImagesExtension extends MessageViewExtension {
  static override formatMessageBody({ message }: { message: Message }): void {
    if (!AutoloadImagesStore.shouldBlockImagesIn(message)) return;
    const blocking = AutoloadImagesStore.blockingFor(message);
    message.body =
      RemoteContentPolicy.REMOTE_CONTENT_BLOCKED_MARKER +
      withoutRemoteContent(message.body ?? '', blocking);
  }
}
