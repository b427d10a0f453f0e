import type { Config } from '../config/config';

const ENVIRONMENTS = ['development', 'staging', 'production'];

/**
 * Chooses which servers of the hosted service this client talks to.
 *
 * @param asked what the process was started with, in `QUENBY_ENV`
 */
export function chooseServiceEnvironment(
  config: Pick<Config, 'set' | 'settings'>,
  asked: string | undefined,
  inDevMode: boolean,
): void {
  if (asked) {
    if (ENVIRONMENTS.includes(asked)) config.set('env', asked);
    else console.warn(`QUENBY_ENV=${asked} is not one of ${ENVIRONMENTS.join(', ')} — ignoring.`);
  } else if (inDevMode && config.settings.env === undefined) {
    config.set('env', 'development');
  }
}
