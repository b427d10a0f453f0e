import type { PackageFolder } from '../packages/package-folder';
import { hostOfWindow } from './current-platform';
import type { KeptEntries } from './kept-storage';
import type { BootStyles } from './style-requests';

/**
 * What the main process tells a window's page of the client before any of its modules runs, so that
 * they can read it without waiting. `app/src/browser/boot-facts.ts` fills it in.
 */
export interface AppBoot {
  readonly config: SettingsState;
  readonly languages: InterfaceLanguages;
  readonly developerToolsAvailable: boolean;
  /** The program's own keymap files: path below `keymaps` to text. */
  readonly keymaps: Readonly<Record<string, string>>;
  /** The text of the person's own; null when it can be neither read nor made. */
  readonly userKeymap: string | null;
  readonly userPackages: readonly UserPackage[];
  readonly styles: BootStyles;
  /** By channel, to what every window asks at once as it starts. */
  readonly firstAnswers: Readonly<Record<string, unknown>>;
  /** What the main window asked the database first at its last start. */
  readonly firstQueries: readonly string[];
  /** What the main window's storage is to hold; null when nobody else knows yet. */
  readonly keptEntries: KeptEntries | null;
}

/** A package that the person has put into the configuration directory. */
export interface UserPackage extends PackageFolder {
  /** The address of its code. */
  readonly script: string;
}

/** All settings at one moment. */
export interface SettingsState {
  readonly settings: Record<string, any>;
  /** Grows with every change, so that an old state is never taken for a new one. */
  readonly revision: number;
}

/** What the choice of the interface's language needs, with the texts that it leads to. */
export interface InterfaceLanguages {
  readonly systemLocale: string;
  /** The person's own choice; empty for the system's language. */
  readonly chosen: string;
  /** All that there are files for. */
  readonly codes: readonly string[];
  readonly texts: Readonly<Record<string, Translations>>;
}

/** English text to translation. */
export type Translations = Readonly<Record<string, string>>;

export function appBoot(): AppBoot {
  const host = hostOfWindow();
  if (!host) throw new Error('appBoot - only windows of the desktop build are told');
  return host.boot.app as unknown as AppBoot;
}
