import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** The hosted service that this client was told of at an earlier start. */
export function storedService(configDirPath: string): string | undefined {
  try {
    const config = JSON.parse(readFileSync(join(configDirPath, 'config.json'), 'utf8'));
    const service: unknown = config['*'].service;
    return typeof service === 'string' && URL.canParse(service) ? service : undefined;
  } catch {
    return undefined; // a missing or broken file gets its own message later
  }
}
