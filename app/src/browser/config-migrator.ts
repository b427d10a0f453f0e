import type { Config } from '../config/config';

/** Brings the settings of an earlier version into today's form, before anything reads them. So far there is only one form. */
export class ConfigMigrator {
  constructor(readonly config: Config) {}

  migrate(): void {}
}
