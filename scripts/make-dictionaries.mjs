/**
 * Makes the dictionaries that the desktop's spell checker reads, in `app/dictionaries`, from the word lists of
 * npm's packages `dictionary-en…`. Run it to take over newer ones; it needs `convert-bdic`, from Debian's
 * package `qt6-webengine-dev-tools`.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { root } from './project.mjs';

const WORD_LISTS = {
  en_US: 'dictionary-en@4.0.0',
  en_GB: 'dictionary-en-gb@3.0.0',
  en_CA: 'dictionary-en-ca@3.0.0',
  en_AU: 'dictionary-en-au@3.0.0',
};

const target = join(root, 'app', 'dictionaries');
const folder = mkdtempSync(join(tmpdir(), 'quenby-dictionaries-'));
const run = (program, ...args) => execFileSync(program, args, { cwd: folder, stdio: 'inherit' });
try {
  run('npm', 'install', '--prefix', folder, ...Object.values(WORD_LISTS));
  for (const [name, list] of Object.entries(WORD_LISTS)) {
    const source = join(folder, 'node_modules', list.split('@')[0]);
    run('convert-bdic', join(source, 'index.aff'), join(target, `${name}.bdic`));
    // The others differ in the name of the language alone.
    if (name === 'en_US') cpSync(join(source, 'license'), join(target, 'LICENSE.txt'));
  }
} finally {
  rmSync(folder, { recursive: true });
}
