import type { Config } from '../config';
import type { ErrorLogger } from '../error-logger';
import type { DrovanBridge } from '../flux/drovan-bridge';
import type { LoadSettings } from '../load-settings';
import type { PrepareUnload } from '../platform/host-page';
import type { Disposable } from '../utils/disposable';

/** A text of the client, or one under a title of its own. */
export type ErrorMessage = string | number | { readonly title: string; readonly message: string };

export interface ErrorDialogOptions {
  readonly showInMainWindow?: boolean;
  /** Shown only to those who ask for it. */
  readonly detail?: string;
}

/**
 * The window's environment, reachable everywhere in a window as the global `AppEnv`. So far it tells
 * only what the modules below it ask of it.
 */
export interface AppEnvironment {
  readonly config: Config;
  readonly errorLogger: Pick<ErrorLogger, 'reportError'>;
  readonly drovanBridge: DrovanBridge;

  getLoadSettings(): LoadSettings;
  getWindowType(): string;
  getConfigDirPath(): string;
  isMainWindow(): boolean;
  /** A spare window that has no purpose yet. */
  isEmptyWindow(): boolean;
  inDevMode(): boolean;
  inSpecMode(): boolean;

  /** The spare window gets a purpose. */
  onWindowPropsReceived(callback: (windowProps: object) => void): Disposable;
  /** Asked, perhaps several times, before the window closes or loads again. */
  onBeforeUnload(callback: PrepareUnload): void;
  /** Called, perhaps twice, when nothing keeps the window any more. */
  onReadyToUnload(callback: () => void): void;

  /** For whoever works on the client; the person sees nothing. */
  reportError(error: unknown, extra?: object): void;
  /** Resolves when the person has seen it. */
  showErrorDialog(message: ErrorMessage, options?: ErrorDialogOptions): Promise<unknown>;
}

declare global {
  var AppEnv: AppEnvironment;
}
