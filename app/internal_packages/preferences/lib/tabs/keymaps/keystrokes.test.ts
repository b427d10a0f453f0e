/*
 * Checks what name keyAndModifiersForEvent gives a pressed key, and how textOfKeystrokes writes
 * stored keystrokes on three platforms. Both tests are tables, and the mocked Platform reads its
 * name from a shared object that the second test changes as it goes.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { keyAndModifiersForEvent, type KeyEvent } from './key-names';
import { textOfKeystrokes } from './keystroke-text';

const { platform } = vi.hoisted(() => ({ platform: { name: 'linux' } }));
// The real latinCharacter is used, so the row with the Cyrillic letter tests it along with the key
// names.
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../../src/keymaps/latin-character')),
  localized: (text: string) => text,
  Platform: {
    hasMacKeys: () => platform.name === 'darwin',
    isWindows: () => platform.name === 'win32',
  },
}));
// Each row of the second table leaves 'win32' behind.
beforeEach(() => void (platform.name = 'linux'));

// With Ctrl held, key code 191 gives '/' from its place on the keyboard and Shift is kept; with
// Shift alone the typed '?' counts and Shift is dropped.
it.each<[pressed: Partial<KeyEvent>, name: string, modifiers: string[]]>([
  [{ key: 'a', keyCode: 65 }, 'a', []],
  [{ key: 'A', keyCode: 65, shiftKey: true }, 'a', ['shift']],
  [{ key: '?', keyCode: 191, shiftKey: true }, '?', []], // Shift only helps to type it
  [{ key: '?', keyCode: 191, shiftKey: true, ctrlKey: true }, '/', ['ctrl', 'shift']],
  [{ key: 'å', keyCode: 65, altKey: true }, 'a', ['alt']], // what macOS types with it
  [{ key: 'ö', keyCode: 192 }, 'ö', []],
  [{ key: 'Й', code: 'KeyQ', keyCode: 81, shiftKey: true }, 'q', ['shift']], // as the keymaps hear it
  [{ key: 'Escape', keyCode: 27 }, 'esc', []],
  [{ key: 'F5', keyCode: 116, metaKey: true }, 'f5', ['meta']],
  [{ key: 'Control', keyCode: 17, ctrlKey: true }, 'ctrl', ['ctrl']],
  [{ key: 'Dead', keyCode: 222 }, '', []],
])('reads %j as "%s" with %j', (pressed, name, modifiers) => {
  const nothing = { shiftKey: false, altKey: false, ctrlKey: false, metaKey: false };
  const event = { ...nothing, ...pressed } as KeyEvent;
  expect(keyAndModifiersForEvent(event)).toEqual([name, modifiers]);
});

// The doubled 'mod+,' must show once, and the plus at the end of 'mod++' must survive.
it.each([
  [['mod+shift+a'], '⌘⇧A', '^⇧A', 'mod+shift+a'],
  [['mod+,', 'mod+,', '?'], '⌘,, ?', '^,, ?', 'mod+,, ?'],
  [['g i'], 'g then i', 'g then i', 'g then i'],
  [['escape', 'f5'], 'Escape, F5', 'Escape, F5', 'escape, f5'],
  [['mod++'], '⌘+', '^+', 'mod++'],
  [[], 'None', 'None', 'None'],
])('shows %j as people read it', (keystrokes, mac, linux, windows) => {
  const texts = ['darwin', 'linux', 'win32'].map(name => {
    platform.name = name;
    return textOfKeystrokes(keystrokes);
  });
  expect(texts).toEqual([mac, linux, windows]);
});
