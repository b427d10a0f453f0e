import { expect, it } from 'vitest';
import { Config } from '../config/config';
import { setValueForKeyPath, type JSONObject } from '../config/key-paths';
import { ConfigMigrator } from './config-migrator';

it('switches the warning of foreign replies on, and leaves it to whoever switches it off', () => {
  const settings: JSONObject = {
    core: { disabledPackages: ['phishing-detection', 'composer-markdown'] },
  };
  const persistence = {
    getRawValuesString: () => JSON.stringify(settings),
    setRawValue: (keyPath: string, value: unknown) => setValueForKeyPath(settings, keyPath, value),
  };
  const config = new Config(persistence as never, () => {});
  config.load();
  new ConfigMigrator(config).migrate();
  expect(config.get('core.disabledPackages')).toEqual(['composer-markdown']);

  config.set('core.disabledPackages', ['phishing-detection']);
  new ConfigMigrator(config).migrate();
  expect(config.get('core.disabledPackages')).toEqual(['phishing-detection']);
});
