// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { BrowserKeymapManager } from './browser-keymap-manager';

let template: string;
/**
 * The callback that the manager handed to onDidChange. The stubbed config tells nobody of a
 * change, so a test sets `template` and then calls this itself.
 */
let changed: () => void;
let manager: BrowserKeymapManager;

beforeEach(() => {
  template = 'Gmail';
  const config = {
    get: () => template,
    onDidChange: (_keyPath: string, callback: () => void) => (changed = callback),
  };
  // The manager reads AppEnv as a global when loadKeymaps runs, so the stub has to be there
  // before.
  vi.stubGlobal('AppEnv', { config });
  manager = new BrowserKeymapManager();
  manager.loadKeymaps();
});

it.each([
  ['application:new-message', ['c', 'd']], // the browser opens a window on "mod+n"
  ['multiselect-list:select-all', ['mod+a', '* a']],
  ['window:close', []],
  ['window:sync-mail-now', []],
  ['core:reply', ['r', 'mod+alt+r']],
])('%s has the keys %j', (command, keystrokes) => {
  expect(manager.getBindingsForCommand(command)).toEqual(keystrokes);
});

it('follows the chosen template, as far as it has it', () => {
  template = 'Outlook';
  changed();
  expect(manager.getBindingsForCommand('core:focus-item')).toEqual(['enter', 'ctrl+o']);
  // The manager has no template of this name, so the expected keys are those of Gmail.
  template = 'Inbox by Gmail';
  changed();
  expect(manager.getBindingsForCommand('core:focus-item')).toEqual(['enter', 'o']);
});
