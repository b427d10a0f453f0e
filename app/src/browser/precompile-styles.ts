/**
 * Run by the build on the finished program: compiles what most windows begin with, and all themes in small,
 * so that nobody waits for them the first time.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { coreImportPaths } from '../themes/core-stylesheets';
import { DARK_THEME_NAME, LIGHT_THEME_NAME } from '../themes/theme-choice';
import { bootStyles } from './boot-styles';
import { shippedPackages } from './shipped-packages';
import { PRECOMPILED, StyleCompiler } from './style-compiler';

const resourcePath = process.argv[2]!;
const packages = shippedPackages(resourcePath);
const configDirPath = mkdtempSync(join(tmpdir(), 'quenby-styles-'));
try {
  const compiler = new StyleCompiler({ resourcePath, configDirPath });
  for (const theme of [LIGHT_THEME_NAME, DARK_THEME_NAME]) {
    const settings = { theme };
    const plain = { safeMode: false, isSystemDark: false };
    const { results } = bootStyles({ compiler, packages, settings, resourcePath, ...plain });
    for (const [path, result] of Object.entries(results)) {
      // Windows will say so too. The rest of the program is still worth having.
      if (result && 'message' in result) console.error(`${path}: ${result.message}`);
    }
  }
  const featureFolder = join(resourcePath, 'internal_packages');
  const miniature = join(featureFolder, 'theme-picker', 'preview-styles', 'theme-option.less');
  for (const { directory, manifestText } of packages) {
    if (!JSON.parse(manifestText!).theme) continue;
    const folders = [directory, join(featureFolder, LIGHT_THEME_NAME)];
    const importPaths = [
      ...folders.map(folder => join(folder, 'styles')),
      ...coreImportPaths(resourcePath),
    ];
    compiler.compile({ paths: [miniature], importPaths, isRTL: false });
  }
  cpSync(join(configDirPath, 'compile-cache', 'less'), join(resourcePath, PRECOMPILED), {
    recursive: true,
  });
} finally {
  rmSync(configDirPath, { recursive: true });
}
