import type {} from '../global/app-env';
import { hostOfWindow } from '../platform/current-platform';
import { IDENTITY_ROOTS } from './service-addresses';

/** Which installation of the hosted service the client talks to. */
export type ServiceEnvironment = keyof typeof IDENTITY_ROOTS;

export type ServiceName = 'identity';

/** Put in by the bundler of the browser build, which asks before there are any settings. */
declare const __QUENBY_ENV__: unknown;

/** The environment that a browser build was made for. */
export function builtForEnvironment(): unknown {
  return typeof __QUENBY_ENV__ === 'string' ? __QUENBY_ENV__ : undefined;
}

/** The person's setting, else that of whoever has started or built the program. */
export function resolveEnv(): ServiceEnvironment {
  const set = globalThis.AppEnv?.config?.get('env');
  if (isEnvironment(set)) return set;
  const started = hostOfWindow()?.boot.environment.QUENBY_ENV ?? builtForEnvironment();
  return isEnvironment(started) ? started : 'production';
}

export function rootURLForServer(server: ServiceName): string {
  if (server !== 'identity') {
    throw new Error('rootURLForServer: You must provide a valid `server` value');
  }
  return IDENTITY_ROOTS[resolveEnv()];
}

function isEnvironment(name: unknown): name is ServiceEnvironment {
  return typeof name === 'string' && Object.hasOwn(IDENTITY_ROOTS, name);
}
