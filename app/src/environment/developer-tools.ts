import { appBoot } from '../platform/app-boot';
import { hostOfWindow } from '../platform/current-platform';

/** Whether the program runs from its sources. Releases and the browser build have no such tools. */
export function developerToolsAvailable(): boolean {
  return hostOfWindow() !== undefined && appBoot().developerToolsAvailable;
}
