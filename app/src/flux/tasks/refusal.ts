import { LocalizedErrorStrings } from '../../drovan/error-strings';
import type { TaskError } from './task';

/** What the person is reading now: one refused password concerns everything that has waited. */
const open = new Set<string>();

/** Tells the person, wherever they are by now, what a server did not accept, and why. */
export function tellOfRefusal(title: string, { key, debuginfo = '' }: TaskError): void {
  const message = key === 'login-refused' ? LocalizedErrorStrings.ErrorAuthentication! : debuginfo;
  const text = `${title}\n${message}`;
  if (open.has(text)) return;
  open.add(text);
  void AppEnv.showErrorDialog({ title, message }, { showInFrontWindow: true }).finally(() =>
    open.delete(text),
  );
}
