import type { AppEnvConstructor } from '../environment/app-env';

/** The window's environment, reachable everywhere in a window as the global `AppEnv`. */
export type AppEnvironment = AppEnvConstructor;

/** A text of the client, or one under a title of its own. */
export type ErrorMessage = string | number | { readonly title: string; readonly message: string };

export interface ErrorDialogOptions {
  readonly showInMainWindow?: boolean;
  /** Where the person is now: what failed may have been done in a window that is closed. */
  readonly showInFrontWindow?: boolean;
  /** Shown only to those who ask for it. */
  readonly detail?: string;
}

declare global {
  var AppEnv: AppEnvironment;
}
