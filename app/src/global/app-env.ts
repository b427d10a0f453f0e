/**
 * The window's environment, reachable everywhere in a window as the global `AppEnv`. So far it tells
 * only what models and dates ask of it.
 */
export interface AppEnvironment {
  readonly config: {
    /** The setting at a key path such as `core.reading.backspaceDelete`. */
    get(keyPath: string): any;
  };
  inDevMode(): boolean;
}

declare global {
  var AppEnv: AppEnvironment;
}
