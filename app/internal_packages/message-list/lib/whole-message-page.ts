import {
  DOMUtils,
  MessageBodyProcessor,
  Platform,
  RemoteContentPolicy,
  type Message,
} from 'quenby-exports';
import { bodyWithFiles, type Downloads } from './body-with-files';

const { filesBridge, windowBridge } = Platform;

/** Opens a message that is too long for the conversation in a window of its own. */
export async function openWholeMessage(message: Message, downloads: Downloads): Promise<void> {
  const { body } = await MessageBodyProcessor.processUnclipped(message);
  const path = `${await filesBridge.temporaryFolder()}/${message.id}.html`;
  await filesBridge.write(path, `<meta charset="UTF-8">\n${pageOf(message, body, downloads)}`);
  windowBridge.openFileViewer(path, message.subject);
}

function pageOf({ plaintext, files }: Message, body: string, downloads: Downloads): string {
  if (plaintext) {
    return `<div style="white-space: pre-wrap">${DOMUtils.escapeHTMLCharacters(body)}</div>`;
  }
  const policy = RemoteContentPolicy.isRemoteContentBlocked(body)
    ? `<meta http-equiv="Content-Security-Policy" content="${RemoteContentPolicy.remoteContentBlockedPolicy()}">`
    : '';
  return policy + bodyWithFiles(body, files, downloads, fileAddress);
}

/** Names may hold what means something else in an address. */
function fileAddress(path: string): string {
  return `file://${path.split('/').map(encodeURIComponent).join('/').replaceAll("'", '%27')}`;
}
