import { Notifier } from './notifier';

let notifier: Notifier | undefined;

export function activate(): void {
  notifier = new Notifier();
}

export function deactivate(): void {
  notifier?.unlisten();
  notifier = undefined;
}
