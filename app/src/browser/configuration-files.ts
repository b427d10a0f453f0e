import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

const PRIVATE_FILES = ['config.json', 'larchfield.db', 'larchfield.db-wal', 'larchfield.db-shm'];
const PERMISSION_BITS = 0o777;

interface Directories {
  readonly configDirPath: string;
  readonly resourcePath: string;
}

/** Gives a new directory its first files, and closes an old one to everybody else. */
export function prepareConfigurationFiles({ configDirPath, resourcePath }: Directories): void {
  if (!existsSync(configDirPath)) {
    mkdirSync(configDirPath, { recursive: true, mode: 0o700 });
    cpSync(templateFolder(resourcePath), configDirPath, { recursive: true });
  }
  restrict(configDirPath, 0o700);
  if (!existsSync(join(configDirPath, 'config.json'))) {
    copyConfigTemplate({ configDirPath, resourcePath });
  }
  if (process.platform === 'win32') return;
  for (const name of PRIVATE_FILES) restrict(join(configDirPath, name), 0o600);
  restrict(join(configDirPath, 'files'), 0o700);
}

/** In place of whatever settings there are. */
export function resetConfigFile(directories: Directories): void {
  rmSync(join(directories.configDirPath, 'config.json'), { force: true });
  copyConfigTemplate(directories);
}

function copyConfigTemplate({ configDirPath, resourcePath }: Directories) {
  const template = readFileSync(join(templateFolder(resourcePath), 'config.json'), 'utf8');
  writeFileSync(join(configDirPath, 'config.json'), template, { mode: 0o600 });
}

function templateFolder(resourcePath: string): string {
  return join(resourcePath, 'dot-quenby');
}

function restrict(path: string, mode: number) {
  try {
    if ((statSync(path).mode & PERMISSION_BITS) !== mode) chmodSync(path, mode);
  } catch {
    // Not there yet, or on a disk that knows no permissions.
  }
}
