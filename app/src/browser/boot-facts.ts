/*
 * Gathers what a starting page must know of the settings and the interface languages, without
 * changing either.
 */
import type { AppBoot } from '../platform/app-boot';
import type { ConfigPersistenceManager } from './config-persistence-manager';
import type { LanguageFiles } from './language-files';

interface BootSources {
  readonly config: Pick<ConfigPersistenceManager, 'settings' | 'revision'>;
  readonly languages: LanguageFiles;
}

/** Collected anew for each page load, while the page waits. */
export function bootFacts({
  config,
  languages,
}: BootSources): Pick<AppBoot, 'config' | 'languages'> {
  // Read in one synchronous step, so that nothing else runs between the two reads.
  const { settings, revision } = config;
  return {
    config: { settings, revision },
    languages: languages.languagesFor(settings.core?.intl?.language),
  };
}
