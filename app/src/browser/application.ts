import { EventEmitter } from 'node:events';
import { join } from 'node:path';
import type { DesktopHost, HostWindow } from '../../../host/contract';
import { pageFiles } from '../../../host/folder-files';
import type { LaunchOptions } from './launch-options';

export class Application extends EventEmitter {
  private window: HostWindow | null = null;

  constructor(private readonly host: DesktopHost) {
    super();
  }

  async start(options: LaunchOptions) {
    this.host.serve('/', pageFiles(join(options.resourcePath, 'static')), 'public');
    this.host.onPage('window-command', window => window.show());
    this.window = this.host.createWindow({
      windowKey: 'default',
      width: 900,
      height: 600,
      loadSettings: { windowType: 'default' },
    });
    this.window.on('closed', () => this.host.quit());
  }

  handleLaunchOptions(_options: LaunchOptions) {
    this.window?.focus();
  }
}
