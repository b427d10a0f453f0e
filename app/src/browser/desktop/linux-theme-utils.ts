/*
 * Finds the file of an icon in the desktop's icon theme. The theme's name comes from gsettings,
 * its index.theme lists folders with their size, scale and context, and the first fitting folder
 * that holds the icon gives the result. If there is none, the themes named under Inherits are
 * searched in their order. A separate function turns an icon into a PNG for callers that need one.
 * Most failures end in undefined rather than an exception.
 */
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, realpath } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { isLinux } from '../../platform/current-platform';
import { readIni, type IniSection } from './ini-file';
import { getFirstExistingPath, ICON_PATHS } from './xdg-paths';

const run = promisify(execFile);

/** The kinds of icons that themes tell apart. */
export const Context = {
  ACTIONS: 'actions',
  ANIMATIONS: 'animations',
  APPLICATIONS: 'applications',
  CATEGORIES: 'categories',
  DEVICES: 'devices',
  EMBLEMS: 'emblems',
  EMOTES: 'emotes',
  INTERNATIONAL: 'international',
  MIMETYPES: 'mimetypes',
  PANEL: 'panel',
  PLACES: 'places',
  STATUS: 'status',
} as const;

/** What is looked for: an icon of a size in pixels, drawn for displays of a scale. */
interface Wanted {
  readonly iconName: string;
  readonly size: number;
  readonly contexts: readonly string[];
  readonly scale: number;
}

interface IconTheme {
  /**
   * The theme's own folder; the section names are paths relative to it.
   */
  readonly directory: string;
  /** "Icon Theme" describes the theme itself, every other section one of its folders. */
  readonly sections: ReadonlyMap<string, IniSection>;
}

const THEME_SECTION = 'Icon Theme';
/**
 * In order of preference within one folder.
 */
const EXTENSIONS = ['.png', '.svg'];

const SETTINGS_SCHEMAS: Readonly<Record<string, string>> = {
  MATE: 'org.mate.interface',
  GNOME: 'org.gnome.desktop.interface',
  'Budgie:GNOME': 'org.gnome.desktop.interface',
};
/**
 * Looked up once while loading, by the complete value: "ubuntu:GNOME" finds nothing.
 */
const settingsSchema = SETTINGS_SCHEMAS[process.env.XDG_CURRENT_DESKTOP ?? ''];

/** The icon theme that the person has chosen, on desktops that tell. */
export async function getIconThemeName(): Promise<string | undefined> {
  if (!settingsSchema) return undefined;
  try {
    const { stdout } = await run('gsettings', ['get', settingsSchema, 'icon-theme']);
    // gsettings prints the name in single quotes and with a line break.
    return stdout.trim().replaceAll("'", '');
  } catch (error) {
    console.warn('The icon theme is not known:', error);
    return undefined;
  }
}

/** The file of an icon in the person's theme, or in one that this theme builds on. */
export async function getIcon(
  iconName: string,
  size = 22,
  context: string | readonly string[] = [Context.APPLICATIONS],
  scale = 2,
): Promise<string | undefined> {
  if (!isLinux()) throw new Error('getIcon only works on linux');
  const theme = await themeNamed(await getIconThemeName());
  const inherited = theme?.sections.get(THEME_SECTION)?.get('Inherits');
  if (!inherited) return undefined;
  // A single context and a list of them both become a list.
  const wanted = { iconName, size, contexts: [context].flat(), scale };
  const icon = await iconIn(theme, wanted);
  if (icon) return icon;
  for (const name of inherited.split(',')) {
    // Themes built on are searched at scale 1, whatever was asked for, and their own Inherits
    // lines are not followed. A theme that is not installed yields undefined, and the loop goes
    // on.
    const found = await iconIn(await themeNamed(name), { ...wanted, scale: 1 });
    if (found) return found;
  }
  return undefined;
}

/** Gives the path of a new file, which nobody removes. */
export async function convertToPNG(
  iconName: string,
  iconPath: string,
): Promise<string | undefined> {
  try {
    // Where the program is not installed this call already rejects, and the catch below answers
    // with undefined.
    const { stdout } = await run('convert', ['--version']);
    if (!stdout) {
      console.warn('Cannot find ImageMagick');
      return undefined;
    }
    // The random part keeps conversions of the same icon from overwriting each other.
    const target = join(tmpdir(), `${iconName}-${randomUUID()}.png`);
    // White becomes transparent, also where it belongs to the drawing.
    await run('convert', [iconPath, '-transparent', 'white', target]);
    return target;
  } catch (error) {
    console.warn(`The icon "${iconPath}" could not be converted:`, error);
    return undefined;
  }
}

async function themeNamed(name: string | undefined): Promise<IconTheme | undefined> {
  // An unknown or empty name ends the search here, as does a theme without an index.
  const index = name && getFirstExistingPath(ICON_PATHS, join(name, 'index.theme'));
  if (!index) return undefined;
  return { directory: join(index, '..'), sections: readIni(await readFile(index, 'utf8')) };
}

async function iconIn(theme: IconTheme | undefined, wanted: Wanted): Promise<string | undefined> {
  if (!theme) return undefined;
  // A map keeps its order of insertion, so the first match below depends on the order in which
  // readIni added the folders.
  const folders = [...theme.sections]
    .filter(([name, folder]) => name !== THEME_SECTION && isWanted(folder, wanted))
    .map(([name]) => join(theme.directory, name));
  // Both extensions are tried in one folder before the next, so an SVG in an earlier folder beats
  // a PNG in a later one.
  const icon = folders
    .flatMap(folder => EXTENSIONS.map(extension => join(folder, wanted.iconName + extension)))
    .find(existsSync);
  // Links are resolved, so a caller that looks at the extension sees that of the real file.
  return icon && realpath(icon);
}

function isWanted(folder: IniSection, { size, contexts, scale }: Wanted): boolean {
  const number = (key: string) => parseInt(folder.get(key) ?? '', 10);
  const ownSize = number('Size');
  // A section without a size does not describe a usable folder.
  if (Number.isNaN(ownSize)) return false;
  // A missing limit is NaN and falls back to the folder's own size, so without limits only that
  // exact size fits.
  const smallest = number('MinSize') || ownSize;
  const largest = number('MaxSize') || ownSize;
  // A folder with Size=16, MinSize=8, MaxSize=512 and Scale=2 fits 64 at scale 2, but not at scale
  // 1. Themes write "Applications", hence the lower case.
  return (
    contexts.includes((folder.get('Context') ?? '').toLowerCase()) &&
    (number('Scale') || 1) === scale &&
    (ownSize === size || (smallest <= size && size <= largest))
  );
}
