import type { Config } from '../config/config';

const ENVIRONMENTS = ['development', 'staging', 'production'];

/** What the process was started with. */
interface Asked {
  readonly QUENBY_ENV?: string;
  readonly QUENBY_SERVICE?: string;
}

/** Chooses which servers of the hosted service this client talks to. */
export function chooseServiceEnvironment(
  config: Pick<Config, 'set' | 'settings'>,
  { QUENBY_ENV: asked, QUENBY_SERVICE: service }: Asked,
  inDevMode: boolean,
): void {
  if (service && config.settings.service !== service) config.set('service', service);
  if (asked) {
    if (ENVIRONMENTS.includes(asked)) config.set('env', asked);
    else console.warn(`QUENBY_ENV=${asked} is not one of ${ENVIRONMENTS.join(', ')} — ignoring.`);
  } else if (service) {
    if (config.settings.env !== 'staging') config.set('env', 'staging');
  } else if (inDevMode && config.settings.env === undefined) {
    config.set('env', 'development');
  }
}
