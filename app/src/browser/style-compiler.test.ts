/*
 * Runs the style compiler on a small program and settings tree, built anew in a temporary folder
 * for each test, and then on the real themes. `write` lays files down, and `compile` asks for one
 * of them and gives flattened CSS, a failure or null. The shared `compiler` is replaced where a
 * test needs one with an empty memory. The last part compiles a made-up sheet that lists theme
 * colours, reads them out of the CSS and measures their contrast.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { coreImportPaths } from '../themes/core-stylesheets';
import { StyleCompiler } from './style-compiler';

let folder: string;
let compiler: StyleCompiler;
const place = (path: string) => join(folder, path);

/**
 * Paths are relative to `folder`, so this works only once `beforeEach` has made it. A file that
 * exists is overwritten, which the cache test uses to change an import.
 */
function write(files: Record<string, string>) {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(place(path)), { recursive: true });
    writeFileSync(place(path), text);
  }
}

/** The CSS without its line breaks, or why there is none. */
function compile(path: string, { front = [] as string[], isRTL = false } = {}) {
  // The folders in `front` come before those of the program, as a theme's do, so their files are
  // found first.
  const importPaths = [...front.map(place), ...coreImportPaths(place('program'))];
  const result = compiler.compile({ paths: [place(path)], importPaths, isRTL })[place(path)];
  // A failure or null passes through as it is, so that tests can match on it.
  return result && 'css' in result ? result.css.replace(/\s+/g, ' ').trim() : result;
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quenby-styles-'));
  compiler = new StyleCompiler({
    resourcePath: place('program'),
    configDirPath: place('settings'),
  });
  write({
    'program/static/style/index.less': `@import 'base/button'; a { color: @ink }`,
    'program/static/style/base/button.less': `@import 'ui-variables'; b { color: @ink; margin-left: 1px }`,
    'program/static/style/base/ui-variables.less': '@ink: black;',
    'settings/packages/night/styles/ui-variables.less': `@import 'base/ui-variables'; @ink: white;`,
  });
});
afterEach(() => rmSync(folder, { recursive: true }));

const INDEX = 'program/static/style/index.less';
const NIGHT = 'settings/packages/night/styles';

it('compiles a variable that a theme replaces into every sheet', () => {
  expect(compile(INDEX)).toBe('b { color: black; margin-left: 1px; } a { color: black; }');
  // The white in `b` shows the rule of `findImport`: `button.less` lies beside the black
  // variables, but its folder is itself an import path, so the theme's folder in front wins.
  expect(compile(INDEX, { front: [NIGHT] })).toBe(
    'b { color: white; margin-left: 1px; } a { color: white; }',
  );
  expect(compile(INDEX, { isRTL: true })).toContain('margin-right: 1px');
});

it('lets a package sheet find its own files before those of the client', () => {
  write({
    'settings/packages/x/styles/index.less': `@import 'button'; @import 'ui-variables'; i { color: @ink }`,
    'settings/packages/x/styles/button.less': 'u { top: 0 }',
  });
  // The package's folder is no import path, so it is searched first: `button` is the package's
  // own. It has no `ui-variables`, so that one comes from the program, in black.
  expect(compile('settings/packages/x/styles/index.less')).toBe(
    'u { top: 0; } i { color: black; }',
  );
});

it('finds the files that packages bring on the origin of the pages', () => {
  const sheet = 'a { b: url(quenby://x/f.otf) } i { b: url("https://x.example/f.otf") }';
  // The same text takes both ways through the compiler: `.less` is rendered, `.css` only has its
  // addresses rewritten.
  write({ [`${NIGHT}/f.less`]: sheet, [`${NIGHT}/f.css`]: sheet });
  for (const kind of ['less', 'css']) {
    const css = compile(`${NIGHT}/f.${kind}`);
    expect(css).toContain('url(/packages/x/f.otf)');
    expect(css).toContain('url("https://x.example/f.otf")');
  }
});

it('keeps what it has compiled, until something changes that went into it', () => {
  compile(INDEX);
  const stored = readdirSync(place('settings/compile-cache/less')).map(name =>
    place(`settings/compile-cache/less/${name}`),
  );
  // Only the requested sheet gets an entry. The files it imports are listed inside that entry.
  expect(stored).toHaveLength(1);
  const entry = JSON.parse(readFileSync(stored[0]!, 'utf8'));
  // The digests stay as they were, so the entry still counts as current. Getting `kept` back then
  // proves that nothing was compiled.
  writeFileSync(stored[0]!, JSON.stringify({ ...entry, css: 'kept' }));
  // The new compiler remembers nothing and has to read the entry from disk.
  compiler = new StyleCompiler({
    resourcePath: place('program'),
    configDirPath: place('settings'),
  });
  expect(compile(INDEX)).toBe('kept');
  write({ 'program/static/style/base/ui-variables.less': '@ink: navy;' });
  expect(compile(INDEX)).toContain('color: navy');
  // Found before the one that was imported so far.
  write({ 'program/static/style/ui-variables.less': '@ink: green;' });
  // No file that went into the sheet has changed this time. The entry falls because the search for
  // `ui-variables` now ends at another path.
  expect(compile(INDEX)).toContain('color: green');
});

describe('a sheet of somebody else', () => {
  // Only the listed properties are compared, so the cases without `line` leave it open.
  it.each([
    ['a {\n b: @missing }', { message: 'variable @missing is undefined', line: 2 }],
    [`@import 'nowhere';`, { message: `'nowhere' wasn't found`, line: 1 }],
    [`@import (inline) '../../../config.json';`, { message: expect.stringContaining('found') }],
    [`@import 'plugged';`, { message: 'Style sheets cannot bring scripts' }],
  ])('with %j says what is wrong', (text, failure) => {
    // Three folders up from `styles` is `settings`, so the inline import names a file that exists.
    // It still counts as not found, since `settings` itself is not an allowed folder.
    write({
      'settings/config.json': '{}',
      'settings/packages/x/styles/index.less': text,
      'settings/packages/x/styles/plugged.less': `@plugin './run.js';`,
      'settings/packages/x/styles/run.js': `require('fs').writeFileSync('${place('ran')}', '')`,
    });
    expect(compile('settings/packages/x/styles/index.less')).toMatchObject(failure);
    // The script would create this file if it ran, so its absence shows that the plugin was
    // refused before it was run.
    expect(existsSync(place('ran'))).toBe(false);
  });

  it('is only read where sheets can be', () => {
    write({ 'settings/secret.css': 'a {}' });
    // Null means that the text was not read, unlike a failure, which carries a message.
    expect(compile('settings/secret.css')).toBeNull();
  });
});

const app = fileURLToPath(new URL('../..', import.meta.url));
const themes = readdirSync(join(app, 'internal_packages')).filter(name => name.startsWith('ui-'));

/**
 * Names of Less variables without their `@`, and the lowest contrast ratio allowed between the
 * two.
 */
type Pair = readonly [text: string, surface: string, least: number];

/** What follows from the few colours that a theme chooses. */
const DERIVED_PAIRS: readonly Pair[] = [
  ['text-color', 'match-background', 4.5],
  ['text-color', 'current-match-background', 3],
  ['text-color-inverse', 'component-active-color', 4.5],
];

/** Each pair with the least contrast that people can read it with. */
const PAIRS: readonly Pair[] = [
  ...DERIVED_PAIRS,
  ['text-color', 'background-primary', 7],
  ['text-color-subtle', 'background-secondary', 4.5],
  ['text-color-subtle', 'panel-background-color', 4.5],
  ['text-color-very-subtle', 'background-primary', 4.5],
  ['text-color-very-subtle', 'background-secondary', 4.5],
  ['text-color-very-subtle', 'floating-background-color', 4.5],
  ['text-color-very-subtle', 'panel-background-color', 4.5],
  ['text-color-very-subtle', 'selected-row', 4.5],
  ['text-color-link', 'background-primary', 4.5],
  ['color-error', 'background-color-error', 4.5],
  ['color-warning', 'background-color-warning', 4.5],
  ['icon-color', 'toolbar-background-color', 3],
  ['component-active-color', 'background-secondary', 3],
  ['switch-color-on', 'background-primary', 3],
];

// The list holds only pairs that fall short, so a failed test names them.
it.each(themes)('%s is legible', theme => {
  expect(tooFaintIn(join(app, 'internal_packages', theme, 'styles'), PAIRS)).toEqual([]);
});

it('shows found words and buttons in a dark theme of somebody else', () => {
  const colors = '@paper: #1d1a22; @ink: #ece8f2; @accent: #d0b0ff;';
  write({ [`${NIGHT}/theme-colors.less`]: `@import 'base/theme-colors'; ${colors}` });
  rmSync(place(`${NIGHT}/ui-variables.less`));
  expect(tooFaintIn(place(NIGHT), DERIVED_PAIRS)).toEqual([]);
});

/**
 * Gives the pairs below their least contrast, each with the share of it that they reach: 3.6 where
 * 4.5 is needed gives 0.8.
 */
function tooFaintIn(styles: string, pairs: readonly Pair[]) {
  // Nothing is read from this path, because the text is handed over. It only settles where the
  // imports are searched from.
  const path = join(app, 'static/style/colours.less');
  const importPaths = [styles, ...coreImportPaths(app)];
  // Each text name must come before its surface: `color-error: ` is also the end of
  // `background-color-error: `, and the search below takes the first match.
  const names = pairs.flatMap(([text, surface]) => [text, surface]);
  const selected = '@selected-row: mix(@accent, @canvas, 13%);'; // as `@selection-color` looks there
  const text = `@import 'ui-variables'; ${selected} a { ${names.map(name => `${name}: @${name};`).join('')} }`;
  // Resources are the real program here, while the settings stay in the temporary folder. That
  // keeps the cache out of the real one and allows the test's own theme to be read.
  compiler = new StyleCompiler({ resourcePath: app, configDirPath: place('settings') });
  const result = compiler.compile({ paths: [path], importPaths, isRTL: false, text })[path];
  // After a failure no colour is found in the empty text, so the test throws instead of passing
  // with no pairs.
  const css = result && 'css' in result ? result.css : '';
  // The accent is the person's own, or the colour that stands behind it.
  const colourOf = (name: string) => new RegExp(`${name}: [^#;]*(#\\w{6})`).exec(css)![1]!;
  return pairs
    .map(([text, surface, least]) => ({
      [`${text} on ${surface}`]: contrast(colourOf(text), colourOf(surface)) / least,
    }))
    .filter(pair => Object.values(pair)[0]! < 1);
}

/** As the accessibility guidelines define it: from 1 to 21. */
function contrast(one: string, other: string): number {
  // Sorting makes the order of the two colours irrelevant. Black and white give 1.05 / 0.05 = 21,
  // equal colours give 1.
  const [lighter, darker] = [luminance(one), luminance(other)].sort((a, b) => b - a);
  return (lighter! + 0.05) / (darker! + 0.05);
}

/**
 * Expects `#` and six hex digits; the offsets 1, 3 and 5 skip the `#`.
 */
function luminance(colour: string): number {
  const [red, green, blue] = [1, 3, 5].map(start => {
    const share = parseInt(colour.slice(start, start + 2), 16) / 255;
    // Undoes the sRGB curve. For `1d`, 29 / 255 is about 0.114, which is above the limit and
    // becomes about 0.012.
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  // The weights add up to 1, so white has luminance 1 and black 0.
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}
