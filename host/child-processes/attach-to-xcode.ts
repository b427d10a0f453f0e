import { execFile } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Has the developer's tool on macOS look into a running process, by the menu that a person would use. */
export async function attachToXcode(pid: number): Promise<void> {
  const path = join(tmpdir(), 'attach.applescript');
  await writeFile(path, scriptFor(pid));
  await promisify(execFile)('osascript', [path]);
}

/** The last sign of the menu item is one character, which the script names by its number. */
const scriptFor = (pid: number) => `tell application "Xcode" to activate
tell application "System Events" to tell process "Xcode"
  set attachItem to "Attach to Process by PID or Name" & character id 8230
  click menu item attachItem of menu "Debug" of menu bar 1
  keystroke "${pid}"
  delay 0.5
  click button "Attach" of sheet 1 of window 1
end tell
`;
