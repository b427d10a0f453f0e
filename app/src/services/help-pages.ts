import type {} from '../global/app-env';
import { isBrowser } from '../platform/current-platform';
import { shellBridge } from '../platform/shell-bridge';

/** The pages of `docs/help`, by the names of their files. They come with the program. */
export type HelpPage =
  | 'index'
  | 'first-steps'
  | 'search'
  | 'templates'
  | 'good-to-know'
  | 'default-mail-client'
  | 'activity';

/** Shows it in the person's browser. */
export function openHelp(page: HelpPage): void {
  const address = `help/${page}.html`;
  if (isBrowser()) void shellBridge.openExternal(`/${address}`);
  else void shellBridge.openPath(`${AppEnv.getLoadSettings().resourcePath}/static/${address}`);
}
