import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

type Run = (command: string, args: readonly string[]) => Promise<{ stdout: string }>;

const FIRST_WITH_NEW_KEY = 26;

/** The menu bar shows the sign of a focus mode only while one is on. */
export async function isQuietWantedOnMac(run: Run = promisify(execFile)): Promise<boolean> {
  try {
    const { stdout: version } = await run('sw_vers', ['-productVersion']);
    const isNew = parseInt(version, 10) >= FIRST_WITH_NEW_KEY;
    const key = `NSStatusItem ${isNew ? 'VisibleCC' : 'Visible'} FocusModes`;
    const { stdout } = await run('defaults', ['read', 'com.apple.controlcenter', key]);
    return stdout.replace(/[^A-Za-z0-9]/g, '') === '1';
  } catch (error) {
    // Nobody has ever used a focus mode here.
    if (!String((error as Error).message).includes('does not exist')) {
      console.error('Failed to check macOS Do Not Disturb status:', error);
    }
    return false;
  }
}
