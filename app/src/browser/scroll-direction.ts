import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** macOS lets content follow the fingers unless the person has switched that off. */
export async function scrollsNaturally(): Promise<boolean> {
  const setting = ['read', '-g', 'com.apple.swipescrolldirection'];
  try {
    const { stdout } = await promisify(execFile)('defaults', setting);
    return stdout.trim() !== '0';
  } catch {
    // Nobody has ever changed it.
    return true;
  }
}
