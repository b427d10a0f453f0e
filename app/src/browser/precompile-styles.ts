/**
 * Run by the build on the finished program: compiles what most windows begin with, so that nobody waits
 * for it at the first start.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DARK_THEME_NAME, LIGHT_THEME_NAME } from '../themes/theme-choice';
import { bootStyles } from './boot-styles';
import { shippedPackages } from './shipped-packages';
import { PRECOMPILED, StyleCompiler } from './style-compiler';

const resourcePath = process.argv[2]!;
const configDirPath = mkdtempSync(join(tmpdir(), 'quenby-styles-'));
try {
  const compiler = new StyleCompiler({ resourcePath, configDirPath });
  for (const theme of [LIGHT_THEME_NAME, DARK_THEME_NAME]) {
    const packages = shippedPackages(resourcePath);
    const settings = { theme };
    const plain = { safeMode: false, isSystemDark: false };
    const { results } = bootStyles({ compiler, packages, settings, resourcePath, ...plain });
    for (const [path, result] of Object.entries(results)) {
      // Windows will say so too. The rest of the program is still worth having.
      if (result && 'message' in result) console.error(`${path}: ${result.message}`);
    }
  }
  cpSync(join(configDirPath, 'compile-cache', 'less'), join(resourcePath, PRECOMPILED), {
    recursive: true,
  });
} finally {
  rmSync(configDirPath, { recursive: true });
}
