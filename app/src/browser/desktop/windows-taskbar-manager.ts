import type { DesktopHost, HostTaskbar, HostWindow } from '../../../../host/contract';
import { localized } from '../../intl';
import { onFromQuenbyWindows } from '../trusted-ipc';
import { BADGE_SIZE, createBadgeIcon } from './taskbar-badge';

const FLASH_MS = 5000;
const MOST_SHOWN = 99;

interface TaskbarApplication {
  readonly host: Pick<DesktopHost, 'onPage' | 'onPageSync'>;
  getMainWindow(): HostWindow | null;
}

/** The program's button in the taskbar of Windows: its menu, the number on it, and its flashing. */
export class WindowsTaskbarManager {
  private flashTimer?: NodeJS.Timeout;

  constructor(
    private readonly taskbar: HostTaskbar,
    private readonly application: TaskbarApplication,
  ) {
    guarded('Failed to set Windows Jump List:', () => this.setJumpList());
    onFromQuenbyWindows(application.host, 'set-overlay-icon', (_window, count: number) =>
      guarded('Failed to set overlay icon:', () => this.updateOverlayIcon(count)),
    );
  }

  /** Draws attention for a while, unless the person is there already. */
  flashFrame(): void {
    guarded('Failed to flash frame:', () => {
      const window = this.application.getMainWindow();
      if (!window || window.state.isFocused) return;
      this.taskbar.flash(window, true);
      clearTimeout(this.flashTimer);
      this.flashTimer = setTimeout(() => {
        try {
          this.taskbar.flash(window, false);
        } catch {
          // The window has closed meanwhile.
        }
      }, FLASH_MS);
    });
  }

  /** Each starts the program once more, which hands its argument to this one. */
  private setJumpList(): void {
    const task = (title: string, description: string, argument: string) => ({
      title,
      description,
      program: process.execPath,
      argument,
      iconPath: process.execPath,
      iconIndex: 0,
    });
    this.taskbar.setTasks([
      task(
        localized('Compose New Message'),
        localized('Open a new email composer window'),
        'mailto:',
      ),
      task(localized('Inbox'), localized('Open your inbox'), 'quenby://open-inbox'),
      'separator',
      task(
        localized('Preferences'),
        localized('Open Quenby preferences'),
        'quenby://open-preferences',
      ),
    ]);
  }

  private updateOverlayIcon(count: number): void {
    const window = this.application.getMainWindow();
    if (!window) return;
    if (count <= 0) {
      this.taskbar.setOverlay(window, null);
      return;
    }
    const text = count > MOST_SHOWN ? `${MOST_SHOWN}+` : String(count);
    const description =
      count === 1 ? localized('1 unread message') : localized('%1$@ unread messages', count);
    const size = { width: BADGE_SIZE, height: BADGE_SIZE };
    this.taskbar.setOverlay(window, { ...size, pixels: createBadgeIcon(text), description });
  }
}

/** Nothing that goes wrong on the taskbar may disturb the program. */
function guarded(failure: string, act: () => void): void {
  try {
    act();
  } catch (error) {
    console.warn(failure, error);
  }
}
