import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { LaunchAtLogin } from './launch-at-login';
import { applicationId } from './package-description';
import { propertyListFile } from './property-list';

const agentsFolder = () => join(homedir(), 'Library', 'LaunchAgents');
const agentPath = () => join(agentsFolder(), `${applicationId}.plist`);

/** macOS starts what such a file names whenever the person logs in. */
export const launchAtLoginOnMac: LaunchAtLogin = {
  isAvailable: () => true,
  isOn: () => existsSync(agentPath()),

  turnOn() {
    removeFormerAgent();
    const { execPath, execArgv, argv } = process;
    const agent = {
      Label: applicationId,
      ProgramArguments: [execPath, ...execArgv, argv[1]!, '--background'],
      RunAtLoad: true,
    };
    mkdirSync(agentsFolder(), { recursive: true });
    writeFileSync(agentPath(), propertyListFile(agent));
  },

  turnOff() {
    removeFormerAgent();
    rmSync(agentPath(), { force: true });
  },
};

/** Written when the program had another name; it would start that one. */
function removeFormerAgent(): void {
  try {
    rmSync(join(agentsFolder(), 'com.pellamy.plist'), { force: true });
  } catch {
    // It is not what the person has asked for.
  }
}
