import { existsSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { registryTool, runToEnd } from '../updates/windows-programs';
import type { LaunchAtLogin } from './launch-at-login';

const VERSION_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion';
/** Windows starts each command that has a name here. */
const COMMANDS = `${VERSION_KEY}\\Run`;
/** Unless the person has switched it off in the settings of Windows, which leave a mark here. */
const CHOICES = `${VERSION_KEY}\\Explorer\\StartupApproved\\Run`;
const SWITCHED_OFF = /REG_BINARY\s+[0-9A-F][13579BDF]/i;
const OUR_NAME = ['/v', 'Quenby'];

/** The installer's update program starts whichever version is the latest by then. */
const updateProgram = join(dirname(process.execPath), '..', 'Update.exe');
const updateArguments = `--processStart ${basename(process.execPath)} --process-start-args "--background"`;

export const launchAtLoginOnWindows: LaunchAtLogin = {
  isAvailable: () => existsSync(updateProgram),

  async isOn() {
    const answers = [COMMANDS, CHOICES].map(key => registry('query', key, ...OUR_NAME));
    const [command, choice] = await Promise.all(answers.map(answer => answer.catch(() => '')));
    // Only the end: folders can hold letters that the tool prints in an encoding of its own.
    return command!.includes(`Update.exe" ${updateArguments}`) && !SWITCHED_OFF.test(choice!);
  },

  async turnOn() {
    const command = `"${updateProgram}" ${updateArguments}`;
    const added = registry('add', COMMANDS, ...OUR_NAME, '/t', 'REG_SZ', '/d', command, '/f');
    // Mostly there is no mark, and that counts as a failure.
    const allowed = registry('delete', CHOICES, ...OUR_NAME, '/f').catch(() => {});
    await Promise.all([added, allowed]);
  },

  async turnOff() {
    // It fails when there is none, which is what the person wants.
    await registry('delete', COMMANDS, ...OUR_NAME, '/f').catch(() => {});
  },
};

/** A shortcut that the program has left when it had another name still starts that one. */
export async function replaceFormerShortcut(): Promise<void> {
  const { APPDATA = '' } = process.env;
  const folder = join(APPDATA, 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'Startup');
  const path = join(folder, 'Pellamy.lnk');
  if (!existsSync(path)) return;
  // One that stays would turn it on again after each "no" of the person.
  rmSync(path);
  await launchAtLoginOnWindows.turnOn();
}

let lastCall: Promise<unknown> = Promise.resolve();

/** One call after the other: the person may change their mind while the first is still at work. */
function registry(...args: readonly string[]): Promise<string> {
  const call = lastCall.then(() => runToEnd(registryTool, args));
  lastCall = call.catch(() => {});
  return call;
}
