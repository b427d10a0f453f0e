// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import {
  ConfigPropContainer,
  type ConfigLike,
} from '../../../../src/components/config-prop-container';
import { Config } from '../../../../src/config/config';
import { setValueForKeyPath } from '../../../../src/config/key-paths';
import type { SchemaNode } from '../../../../src/config/schema-node';
import { ConfigSchemaItem } from './config-schema-item';

// The real texts are kept, while the platform is fixed to Linux so that the result does not depend
// on the machine and the darwin setting stays hidden.
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/intl')),
  Platform: { getPlatform: () => 'linux' },
}));

/**
 * Has a node for each way the component can go: a select, a checkbox with a note, a group within
 * the group, an advanced setting, a string without a control and a setting for another platform.
 */
const reading: SchemaNode = {
  type: 'object',
  note: 'Changes count at once.',
  properties: {
    delay: {
      type: 'integer',
      default: 500,
      title: 'Mark as read',
      enum: [0, 500, -1],
      enumLabels: ['At once', 'Soon', 'Never'],
    },
    images: { type: 'boolean', default: true, title: 'Load images', note: 'From the sender.' },
    'unread-IDs': {
      type: 'object',
      properties: { all: { type: 'boolean', default: false, title: 'Count all' } },
    },
    zoom: { type: 'number', default: 1, title: 'Zoom', advanced: true },
    text: { type: 'string', default: '', title: 'Text' },
    dock: { type: 'boolean', default: true, title: 'Show in dock', platforms: ['darwin'] },
  },
};

let config: Config;
let container: HTMLElement;

beforeEach(() => {
  const settings = { accounts: [] };
  const persistence = {
    getRawValuesString: () => JSON.stringify(settings),
    setRawValue: (keyPath: string, value: unknown) => setValueForKeyPath(settings, keyPath, value),
    setSettings: () => true,
  };
  config = new Config(persistence, () => {});
  config.setSchema('reading', reading);
  // Has to come before render, which passes no config: the container can reach it only through
  // AppEnv.
  vi.stubGlobal('AppEnv', { config });
  ({ container } = render(
    <ConfigPropContainer>
      <Reading />
    </ConfigPropContainer>,
  ));
});
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
});

const Reading = ({ config: given }: { config?: ConfigLike }) => (
  <ConfigSchemaItem configSchema={reading} keyPath="reading" keyName="My Reading" config={given!}>
    <p>More</p>
  </ConfigSchemaItem>
);
/**
 * Looks up by id because the dots in a key path would be read as classes in a selector.
 */
const control = <Element extends HTMLElement>(keyPath: string) =>
  document.getElementById(keyPath) as Element;

// The order counts too: children come before the note of the group. Zoom, Text and Show in dock
// must be missing.
it('shows what the schema says of each setting, and nothing that does not belong here', () => {
  const texts = [...container.querySelectorAll('h6, label, .platform-note, p')];
  expect(texts.map(element => element.textContent)).toEqual([
    'My reading',
    'Mark as read:',
    'Load images',
    'From the sender.',
    'Unread ids',
    'Count all',
    'More',
    'Changes count at once.',
  ]);
});

it('stores a choice at once, as what the setting is', () => {
  const delay = control<HTMLSelectElement>('reading.delay');
  // Nothing is stored yet, so this is the default of 500 with its label.
  expect(delay.selectedOptions[0]!.text).toBe('Soon');
  act(() => {
    delay.value = '-1';
    delay.dispatchEvent(new Event('change', { bubbles: true }));
  });
  // The select gives the text '-1', yet the config returns the number the schema asks for.
  expect(config.get('reading.delay')).toBe(-1);

  const images = control<HTMLInputElement>('reading.images');
  act(() => images.click());
  expect([config.get('reading.images'), images.checked]).toEqual([false, false]);
});

it('follows changes from elsewhere', () => {
  // The void keeps the result of set from act, which would take a promise as a sign to wait.
  act(() => void config.set('reading.delay', 0));
  expect(control<HTMLSelectElement>('reading.delay').selectedOptions[0]!.text).toBe('At once');
});
