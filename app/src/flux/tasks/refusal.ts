import type { TaskError } from './task';

/** Tells the person, wherever they are by now, what a server did not accept, and why. */
export function tellOfRefusal(title: string, { debuginfo = '' }: TaskError): void {
  void AppEnv.showErrorDialog({ title, message: debuginfo }, { showInFrontWindow: true });
}
