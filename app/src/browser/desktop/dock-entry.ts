import { execFile } from 'node:child_process';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import type { Config } from '../../config/config';
import { isMac } from '../../platform/current-platform';
import { applicationId } from './package-description';
import { propertyList } from './property-list';

const run = promisify(execFile);

/** Once only: whoever takes the program out of their Dock has the last word. */
export function addToDockOnce(config: Pick<Config, 'get' | 'set'>): void {
  if (!isMac() || config.get('addedToDock')) return;
  const [bundle, inside] = process.execPath.split('.app/', 2);
  // One that lies among the downloads may be gone tomorrow.
  if (inside === undefined || !process.execPath.includes('/Applications/')) return;
  const entry = propertyList(dockEntry(`${bundle}.app/`));
  run('defaults', ['write', 'com.apple.dock', 'persistent-apps', '-array-add', entry])
    // The Dock comes back at once, and reads its entries only then.
    .then(() => run('pkill', ['Dock']))
    .catch(() => {});
  config.set('addedToDock', true);
}

/** The numbers say that it is a program, and that its place is written as an address. */
function dockEntry(path: string) {
  return {
    'tile-type': 'file-tile',
    'tile-data': {
      'file-type': 41,
      'file-label': 'Quenby',
      'bundle-identifier': applicationId,
      'file-data': { _CFURLString: pathToFileURL(path).href, _CFURLStringType: 15 },
    },
  };
}
