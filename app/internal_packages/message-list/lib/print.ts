import { Actions, Platform, PrintedMessages, localized, type Thread } from 'quenby-exports';

/** As the conversation is drawn now: what is closed is not printed. */
export function print(thread: Thread): void {
  const html = document.querySelector('.message-list-region')!.innerHTML;
  if (!Platform.isBrowser()) {
    Actions.printThread(thread, html);
    return;
  }
  const messages = PrintedMessages.shownMessages();
  const styleTags = AppEnv.themes.styleTagsForPaper();
  const title = thread.subject || localized('Message');
  void PrintedMessages.printInPage({ title, styleTags, html, messages });
}
