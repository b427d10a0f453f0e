/*
 * Shows an error in a warning box and, if the person wants it, the details in a modal. textsOf
 * turns the error into a title and a message, ask chooses the window for the box, and the index of
 * the pressed button decides whether showDetail runs.
 */
import type { ErrorDialogOptions, ErrorMessage } from '../global/app-env';
import { CodeSnippet } from '../components/code-snippet';
import { Actions } from '../flux/actions';
import { localized } from '../intl';
import { askApplication } from '../platform/application-requests';
import { dialogBridge } from '../platform/dialog-bridge';
import type { MessageBoxOptions } from '../platform/dialog-options';

/** Tells the person of an error. Resolves with the index of the pressed button. */
export async function showErrorDialog(
  error: ErrorMessage,
  { detail, ...place }: ErrorDialogOptions = {},
): Promise<number> {
  const { title, message } = textsOf(error);
  const buttons = [localized('Okay'), ...(detail ? [localized('Show Detail')] : [])];
  // Okay is at index 0, so dismissing the box counts as Okay and never as a wish for details.
  const box = { type: 'warning', buttons, message: title, detail: message, cancelId: 0 } as const;
  const { response } = await ask(box, place);
  if (detail && response === 1) showDetail(message, detail);
  return response;
}

function ask(box: MessageBoxOptions, { showInFrontWindow, showInMainWindow }: ErrorDialogOptions) {
  // The front window wins if both flags are set. The main window does not ask the application for
  // a box of its own but shows it directly.
  if (showInFrontWindow) return askApplication('front-window:message-box', box);
  return showInMainWindow && !AppEnv.isMainWindow()
    ? askApplication('main-window:message-box', box)
    : dialogBridge.showMessageBox(box);
}

function textsOf(error: ErrorMessage): { title: string; message: string } {
  if (typeof error === 'string' || typeof error === 'number') {
    return { title: localized('Error'), message: String(error) };
  }
  // The type of null is "object" too; without the second check it would be returned and fail in
  // the caller's destructuring. As it is, null ends in the error below, which rejects the promise
  // of showErrorDialog.
  if (typeof error === 'object' && error) return error;
  throw new Error(`Must pass a valid message to show dialog: ${error}`);
}

function showDetail(message: string, detail: string) {
  const component = <CodeSnippet intro={message} code={detail} className="error-details" />;
  Actions.openModal({ component, width: 500, height: 300 });
}
