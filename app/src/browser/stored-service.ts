import { storedSettings } from './stored-settings';

/** The hosted service that this client was told of at an earlier start. */
export function storedService(configDirPath: string): string | undefined {
  const service: unknown = storedSettings(configDirPath)?.service;
  return typeof service === 'string' && URL.canParse(service) ? service : undefined;
}
