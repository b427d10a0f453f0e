import { APIError } from '../flux/errors';
import { askApplication, type ScriptPosition } from '../platform/application-requests';
import { originOf } from './error-origin';
import { isFaultOfTheDisk, isKnownNoise } from './known-noise';

/** What goes to whoever works on the client together with an error. */
interface Extra {
  pluginIds?: readonly string[];
}

/** Reports everything that nobody in this window has caught. */
export function reportUncaughtErrors(): void {
  window.addEventListener('error', async ({ error, message, filename, lineno, colno }) => {
    if (!error && !message) return;
    const place = { url: filename, line: lineno, column: colno };
    const source = AppEnv.inDevMode() ? await sourcePosition(place) : null;
    AppEnv.reportError(error ?? new Error(message), { ...place, ...source });
  });
  window.addEventListener('unhandledrejection', event => {
    const { reason } = event;
    AppEnv.reportError(reason ?? (event as { detail?: { reason?: unknown } }).detail?.reason);
  });
}

/** Reports an error unless it is known noise, or the fault of a package that the person installed. */
export function reportError(error: unknown, extra: Extra = {}): void {
  if ((error as { noSentry?: boolean } | null | undefined)?.noSentry || isKnownNoise(error)) return;
  if (isFaultOfUserPackage(error, extra) || error instanceof APIError) return;
  if (AppEnv.inDevMode() && !AppEnv.inSpecMode()) AppEnv.openDevTools();
  if (isFaultOfTheDisk(error)) return;
  AppEnv.errorLogger.reportError(error, extra);
}

/** Also notes in `extra` which packages the error passed through. */
function isFaultOfUserPackage(error: unknown, extra: Extra): boolean {
  extra.pluginIds = [];
  // Early errors come before there are any packages.
  const { packages } = AppEnv as Partial<typeof AppEnv>;
  const stack = (error as Partial<Error> | null | undefined)?.stack;
  if (!packages || typeof stack !== 'string') return false;
  const { involved, culprits } = originOf(stack, packages.getActivePackages());
  extra.pluginIds = involved.map(({ name }) => name);
  return (
    culprits.length > 0 &&
    culprits.every(({ directory }) => !directory.startsWith(`${packages.resourcePath}/`))
  );
}

/** Where somebody wrote what ran there; null when nobody knows. */
function sourcePosition(place: ScriptPosition) {
  return askApplication('developer:source-position', place).catch(() => null);
}
