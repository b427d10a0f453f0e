import { isRTL } from '../intl';
import type { PackageFolder } from '../packages/package-folder';
import { stylesheetsToLoad } from '../packages/package-stylesheets';
import type { BootStyles } from '../platform/style-requests';
import {
  CORE_STYLESHEETS,
  coreImportPaths,
  stylesheetCandidates,
} from '../themes/core-stylesheets';
import { LIGHT_THEME_NAME, themeToShow, type ThemeSettings } from '../themes/theme-choice';
import type { StyleCompiler } from './style-compiler';

export type StyledFolder = Pick<PackageFolder, 'directory' | 'manifestText' | 'styles'>;

export interface BootStyleSources {
  readonly compiler: Pick<StyleCompiler, 'compile'>;
  /** Later ones take the place of earlier ones with the same name. */
  readonly packages: readonly StyledFolder[];
  readonly settings: ThemeSettings | undefined;
  readonly resourcePath: string;
  readonly safeMode: boolean;
  readonly isSystemDark: boolean;
}

/**
 * All style sheets that a window may begin with, so that it need not stop for each. Should its page
 * decide for another theme than we do here, it asks for what it needs.
 */
export function bootStyles(sources: BootStyleSources): BootStyles {
  const { compiler, packages, settings, resourcePath, safeMode, isSystemDark } = sources;
  const byName = new Map(packages.map(one => [manifestOf(one).name, one]));
  const base = byName.get(LIGHT_THEME_NAME);
  const theme = byName.get(themeToShow(settings, { isPlainStart: safeMode, isSystemDark })) ?? base;
  const importPaths = [
    ...[theme, base].map(one => `${one?.directory}/styles`),
    ...coreImportPaths(resourcePath),
  ];
  const shown = [...byName.values()].filter(one => one === theme || !manifestOf(one).theme);
  const paths = [
    ...CORE_STYLESHEETS.flatMap(name => stylesheetCandidates(`${resourcePath}/${name}`)),
    ...shown.flatMap(({ directory, styles }) =>
      stylesheetsToLoad(styles).map(name => `${directory}/styles/${name}`),
    ),
  ];
  return { importPaths, isRTL, results: compiler.compile({ paths, importPaths, isRTL }) };
}

/** Nothing is known of a package whose manifest is broken. */
function manifestOf({ manifestText }: StyledFolder): { name?: string; theme?: string } {
  try {
    return Object(JSON.parse(manifestText ?? ''));
  } catch {
    return {};
  }
}
