/*
 * Presses keys in a real page and compares the commands that come of them. A script in the page
 * stands in for the host and for AppEnv, and writes commands into one array, which `press` empties
 * and returns. One page and one manager serve all tests, so that a template, a focus or a platform
 * stays for the next test unless it is put back.
 */
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';
import { shippedKeymaps } from '../browser/keymap-files';
import type * as Tested from './keymap-manager';

/**
 * These exist only in the page. Functions given to page.evaluate run there, and cannot see the
 * variables of this file.
 */
declare const tested: typeof Tested;
declare const dispatched: string[];
declare const keymaps: Tested.KeymapManager;

const app = {
  keymaps: shippedKeymaps(fileURLToPath(new URL('../..', import.meta.url))),
  userKeymap: '{"core:mute-conversation": "mod+e", "core:change-labels": []}',
};

/**
 * The elements are the places where the focus can be when a key comes. `observe` calls its
 * callback at once and keeps it, so that chooseTemplate can call it again. As
 * listenerCountForCommand answers 1, commands that begin with "application:" are dispatched in the
 * page, too. Events of the DOM have no isPropagationStopped, which KeyBindings asks for, so the
 * script adds it.
 */
const HTML = `<!doctype html>
<body>
  <input />
  <div id="editor" data-slate-editor contenteditable></div>
  <button id="reload"></button><div id="switcher" role="button" tabindex="0"></div>
  <div role="tree"><div id="folder" tabindex="0"></div></div>
  <div data-usesarrowkeys><button id="event"></button></div>
  <div class="composer-outer-wrap">
    <button id="draft"></button><div id="text" data-slate-editor contenteditable></div>
  </div>
  <div class="key-commands-region"><div role="menu"><button id="choice"></button></div></div>
  <div data-isform id="form" tabindex="-1"></div>
  <div role="dialog"><div class="key-commands-region"><button id="listed"></button></div></div>
  <script>
    const dispatched = [];
    window.quenbyHost = {
      boot: { platform: 'linux', app: ${JSON.stringify(app)} },
      send: (channel, command) => dispatched.push(command),
      on: () => () => {},
      invoke: () => Promise.reject(new Error('The test has no files')),
    };
    let keymapTemplate = 'Gmail';
    let useTemplate;
    window.AppEnv = {
      config: {
        get: () => keymapTemplate,
        observe: (key, callback) => (useTemplate = callback)(),
      },
      commands: {
        dispatch: command => dispatched.push(command),
        listenerCountForCommand: () => 1,
      },
    };
    Event.prototype.isPropagationStopped = () => false;
    function chooseTemplate(name) {
      keymapTemplate = name;
      useTemplate();
    }
  </script>
</body>`;

let module: PageModule;
let page: Page;

beforeAll(async () => {
  module = await openPageModule('app/src/keymaps/keymap-manager.ts', { html: HTML });
  page = module.page;
  await page.evaluate(() => {
    const options = { configDirPath: '/config', resourcePath: '/resources' };
    const manager = new tested.KeymapManager(options);
    Object.assign(window, { keymaps: manager });
    manager.loadKeymap('/packages/tasks/keymaps/tasks.json', '{"tasks:add": ["shift+t"]}');
    manager.loadKeymap('/packages/composer.json', '{"composer:focus-to": "mod+shift+t"}');
    manager.loadKeymaps();
  });
});
// Opening the page may have failed, and then there is nothing to close.
afterAll(() => module?.close());
// The page declares the array as a constant, so it is emptied in place.
beforeEach(() => page.evaluate(() => void (dispatched.length = 0)));

/**
 * Returns everything that has come since the array was last emptied, and empties it again. Without
 * keys it only collects, which `hold` makes use of below.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
  return page.evaluate(() => dispatched.splice(0));
};

// The commands of a row are those of all its keys together, in their order. A key that is left to
// the focused element adds nothing: #reload keeps Enter and Space for itself, so that of its three
// keys only "j" gives a command.
it.each<[place: string, keys: string[], commands: string[]]>([
  ['body', ['j'], ['core:next-item']],
  ['body', ['Shift+T'], ['tasks:add']],
  ['body', ['g', 'i'], ['navigation:go-to-inbox']],
  ['body', ['?'], ['core:show-keybindings', 'application:open-help']],
  ['body', ['Control+z'], ['core:undo']],
  ['body', ['Delete'], ['core:delete-item']],
  // The platform's own keystroke for a command that the base names otherwise.
  ['body', ['Control+a'], ['core:select-all', 'multiselect-list:select-all']],
  // The person has given this one to another command, and taken the keys of a third away.
  ['body', ['Control+e'], ['core:mute-conversation']],
  ['body', ['m', 'l'], []],
  ['input', ['j', 'Shift+K', 'Control+c'], []],
  ['input', ['Control+f'], ['core:find-in-thread']],
  ['#editor', ['Control+y'], []],
  ['#editor', ['Control+z'], []],
  ['#editor', ['Control+Shift+Z'], ['core:redo']],
  ['#reload', ['Enter', 'Space', 'j'], ['core:next-item']],
  ['#switcher', ['Enter', 'Space', 'j'], ['core:next-item']],
  ['#folder', ['ArrowDown', 'Shift+ArrowUp', 'PageUp'], []],
  ['#folder', ['Enter', 'Control+1'], ['core:focus-item', 'window:select-account-0']],
  ['#event', ['ArrowLeft'], []],
  ['#choice', ['e', '#', 'Delete', 'Control+z'], ['core:undo']],
  ['#form', ['j', 'Delete', 'Control+z'], ['core:undo']],
  ['#listed', ['ArrowDown'], ['core:next-item']],
])('in %s, %j means %j', async (place, keys, commands) => {
  await page.evaluate(selector => {
    // The body cannot take the focus: without this, the rows for it would press their keys in the
    // element of the row before.
    (document.activeElement as HTMLElement).blur();
    document.querySelector<HTMLElement>(selector)!.focus();
  }, place);
  expect(await press(...keys)).toEqual(commands);
});

it('takes no key for a button that was clicked', async () => {
  await page.locator('#reload').click();
  // The same button keeps Space in the table above, where a script gave it the focus. After a
  // click the key goes to the mail.
  expect(await press('Space')).toEqual(['core:messages-page-down']);
});

it('changes the template at once, and keeps the rest', async () => {
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  const bindings = () => page.evaluate(() => keymaps.getBindingsForCommand('core:undo'));
  const choose = (name: string) => page.evaluate(`chooseTemplate(${JSON.stringify(name)})`);
  // The list may name a key twice. KeyBindings.use passes over the repetition, so that Control+z
  // gives core:undo only once in the table above.
  expect(await bindings()).toEqual(['mod+z', 'mod+z']);
  await choose('Outlook');
  // Only the second entry changes with the template.
  expect(await bindings()).toEqual(['mod+z', 'alt+backspace']);
  // The key stays bound, as bindings are not undone, but it has no command in this template.
  expect(await press('j')).toEqual([]);
  expect(await press('Control+q')).toEqual(['core:mark-as-read']); // and does not end the program
  // As older settings have it.
  await choose('GoogleInbox');
  expect(await press('i')).toEqual(['navigation:go-to-inbox']);
  await choose('Gmail');
});

it('leaves the mail alone when a key is for the draft that has the focus', async () => {
  await page.evaluate(`chooseTemplate('Outlook')`);
  expect(await press('Control+u')).toContain('core:mark-as-unread');
  // The button belongs to the composer, but lies beside its text. For a key that formats text,
  // this leaves the commands for writing and those that begin with "composer:".
  await page.locator('#draft').focus();
  expect(await press('Control+u')).toEqual(['contenteditable:underline']);
  expect(await press('Control+Shift+V')).toEqual(['core:paste-and-match-style']);
  expect(await press('Control+d')).toEqual([]); // would delete the conversation that one answers
  expect(await press('Alt+s')).toEqual(['composer:send-message']);
  // Formats the text, and leads to a field from elsewhere.
  expect(await press('Control+Shift+T')).toContain('composer:focus-to');
  await page.locator('.composer-outer-wrap #text').focus();
  // Within the text the commands of the composer fall away for such a key, so that
  // composer:focus-to is missing here.
  expect(await press('Control+Shift+T')).toEqual(['contenteditable:outdent']);
  // This button is in a menu, which lies over the mail. Commands that take mail away are left out
  // there as well.
  await page.locator('#choice').focus();
  expect(await press('Control+d')).toEqual([]);
  await page.locator('#choice').blur();
  await page.evaluate(`chooseTemplate('Gmail')`);
});

it('leaves to the text what people with a Mac type by Alt, in its browsers, too', async () => {
  const useSystem = (system: string, keyboard: string) =>
    page.evaluate(
      ([platform, value]) => {
        Object.assign(window.quenbyHost!.boot, { platform });
        // Without `configurable` the second call, which goes back to Linux, would throw.
        Object.defineProperty(navigator, 'platform', { value, configurable: true });
      },
      [system, keyboard],
    );
  await page.evaluate(`chooseTemplate('Outlook')`);
  await page.locator('.composer-outer-wrap #text').focus();
  await useSystem('browser', 'MacIntel');
  expect(await press('Alt+s')).toEqual([]);
  expect(await press('Meta+Shift+V')).toEqual([]); // the browser pastes
  await useSystem('linux', 'Linux x86_64');
  // The focus and the template are the same as before, so it was the system alone that kept the
  // key from sending.
  expect(await press('Alt+s')).toEqual(['composer:send-message']);
  await page.locator('.composer-outer-wrap #text').blur();
  await page.evaluate(`chooseTemplate('Gmail')`);
});

it('does once what a key says that is held, and types nothing with it', async () => {
  // Playwright marks a `down` as a repetition when the key is down already: three calls make one
  // press and two repetitions.
  const hold = async (key: string) => {
    for (let time = 0; time < 3; time++) await page.keyboard.down(key);
    await page.keyboard.up(key);
    return press();
  };
  expect(await hold('e')).toEqual(['core:archive-item']);
  expect(await hold('Delete')).toEqual(['core:delete-item']);
  expect(await hold('s')).toEqual(['core:star-item']);
  // Moving on is among the things that GOES_ON lets a held key repeat: the press and its two
  // repetitions give three commands.
  expect(await hold('ArrowDown')).toHaveLength(3);
  await page.keyboard.down('Control');
  expect(await hold('z')).toHaveLength(3); // word by word, in a subject
  await page.keyboard.up('Control');
  const typed = () => page.locator('input').inputValue();
  // The key is still down when the field gets the focus, so all three calls in the next `hold` are
  // repetitions. The one core:reply comes from this press, which also took KeyR out of typedKeys.
  // The repetitions are therefore kept from the field, and do nothing themselves.
  await page.keyboard.down('r');
  await page.locator('input').focus();
  expect(await hold('r')).toEqual(['core:reply']);
  expect(await typed()).toBe('');
  // The key was let go in between. Its new press is no repetition and puts KeyR into typedKeys, so
  // the field gets all three letters.
  expect(await hold('r')).toEqual([]);
  expect(await typed()).toBe('rrr');
  // It has opened this window.
  const devtools = await page.context().newCDPSession(page);
  // A repetition without a first press in this window, which `keyboard.down` cannot make. KeyD is
  // not in typedKeys, so the letter must not reach the field.
  const key = { key: 'd', text: 'd', code: 'KeyD', windowsVirtualKeyCode: 68, autoRepeat: true };
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
  await devtools.detach();
  expect(await typed()).toBe('rrr');
  await page.locator('input').blur();
});

it('hears the letters of a Russian keyboard', async () => {
  const devtools = await page.context().newCDPSession(page);
  // The letter is the Cyrillic one that this keyboard has in the place of E. It has to be taken
  // for "e", which archives in the Gmail template.
  const key = { key: 'у', text: 'у', code: 'KeyE', windowsVirtualKeyCode: 69 };
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  expect(await press()).toEqual(['core:archive-item']);
  await devtools.detach();
});

it('does nothing while a keystroke is recorded', async () => {
  await page.evaluate(() => {
    // The page's AppEnv has no menu, so one that does nothing is put there before the keymaps are
    // suspended.
    Object.assign(AppEnv, { menu: { sendToBrowserProcess() {}, update() {} } });
    keymaps.suspendAllKeymaps();
  });
  expect(await press('j')).toEqual([]);
  await page.evaluate(() => keymaps.resumeAllKeymaps());
  expect(await press('j')).toEqual(['core:next-item']);
});

it('knows whether Alt is held', async () => {
  // The listener writes into the array of the commands, so `press` returns its words. It asks the
  // manager during the event, so the state has to be set before the event is sent.
  await page.evaluate(() =>
    document.addEventListener(keymaps.EVENT_ALT_KEY_STATE_CHANGE, () =>
      dispatched.push(keymaps.getIsAltKeyDown() ? 'held' : 'let go'),
    ),
  );
  expect(await press('Alt')).toEqual(['held', 'let go']);
});
