import { AccountStore, Actions, PrintedMessages, localized, type Thread } from 'quenby-exports';
import { PrintWindow } from './print-window';

/** Opens a window with the conversation as it will be on paper, whenever somebody wants to print it. */
export class Printer {
  private readonly stopListening = Actions.printThread.listen((thread, html) =>
    this.print(thread, html),
  );

  deactivate(): void {
    this.stopListening();
  }

  private print(thread: Thread | null, htmlContent: string): Promise<void> {
    if (!thread) throw new Error('Printing: No thread active!');
    const { name, emailAddress } = AccountStore.accountForId(thread.accountId)!;
    const window = new PrintWindow({
      subject: thread.subject || localized('(No Subject)'),
      account: { name, email: emailAddress },
      participants: thread.participants ?? [],
      styleTags: AppEnv.themes.styleTagsForPaper(),
      htmlContent,
      printMessages: JSON.stringify(PrintedMessages.shownMessages()),
    });
    return window.load();
  }
}
