import { textOfReason } from '../../drovan/error-strings';
import { localized, withColon } from '../../intl';
import type { Task, TaskError } from './task';

/** What the person is reading now: one refused password concerns everything that has waited. */
const open = new Set<string>();

/**
 * Tells the person, wherever they are by now, what a server did not accept, and why. `name`: of one among many
 * that may be refused for the same reason, which is told once.
 */
export function tellOfRefusal(failure: string, error: TaskError, name = ''): void {
  // In a browser: whoever could not hand it over tells of all such tasks together.
  if (error.key === 'send-failed') return;
  // The engine keeps the change, and brings it there once the server takes the password.
  const isWaiting = error.key === 'login-refused';
  const title = isWaiting
    ? localized('Some of your changes have not reached the mail server yet.')
    : failure;
  const reason = reasonOf(error);
  const text = `${title}\n${reason}`;
  if (open.has(text)) return;
  open.add(text);
  const message = name ? `${name}\n\n${reason}` : reason;
  void AppEnv.showErrorDialog({ title, message }, { showInFrontWindow: true }).finally(() =>
    open.delete(text),
  );
}

/** For changes that lists have shown already, or seem to carry out: they go back without a word. */
export function tellOfRefusedTask(task: Task, error: TaskError): void {
  tellOfRefusal(`${withColon(localized('Action failed'))} ${task.label()}`, error);
}

/** In the person's language where the sync engine knows the reason, else in the server's own words. */
function reasonOf({ key, debuginfo = '' }: TaskError): string {
  switch (key) {
    case 'login-refused':
      return textOfReason('ErrorAuthentication');
    case 'no-connection':
      return localized('Could not reach the mail server.');
    case 'no-room':
      return localized('The mailbox is full. Empty the trash to make room.');
    case 'no-right':
      return localized('You do not have permission to change this on the mail server.');
    case 'changed-meanwhile':
      return localized('It was changed in the meantime, and is still there.');
    default:
      return textOfReason(debuginfo);
  }
}
