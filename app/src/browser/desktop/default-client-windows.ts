import { runToEnd } from '../updates/windows-programs';
import { WindowsUpdater } from '../updates/windows-updater';
import type { DefaultClient } from './default-client';

/** Where Windows notes the person's choice; it changed between two of its releases. */
const CHOICES = [
  'HKCU\\SOFTWARE\\Microsoft\\Windows\\Roaming\\OpenWith\\UrlAssociations',
  'HKCU\\SOFTWARE\\Microsoft\\Windows\\Shell\\Associations\\UrlAssociations',
];
const SETTINGS = 'ms-settings:defaultapps?registeredAppUser=Quenby';

export const windowsDefaultClient: DefaultClient = {
  async isRegistered(scheme) {
    const choices = [];
    for (const key of CHOICES) {
      choices.push(await runToEnd('reg.exe', ['query', `${key}\\${scheme}\\UserChoice`]));
    }
    return choices.some(choice => choice.includes('Quenby'));
  },

  register: () =>
    WindowsUpdater.createRegistryEntries({
      allowEscalation: true,
      registerDefaultIfPossible: true,
    }),

  /** Only the person can choose another program. */
  async reset() {
    await runToEnd('rundll32.exe', ['url.dll,FileProtocolHandler', SETTINGS]);
  },
};
