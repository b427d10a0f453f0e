import { askApplication, tellApplication } from './platform/application-requests';
import { isBrowser } from './platform/current-platform';

/** Starts the program when the person logs in to their computer, or does so no longer. */
export class SystemStartService {
  /** To be asked before anything else: not every copy can do it. */
  async checkAvailability(): Promise<boolean> {
    return !isBrowser() && askApplication('launch-at-login:is-available');
  }

  doesLaunchOnSystemStart(): Promise<boolean> {
    return askApplication('launch-at-login:is-on');
  }

  configureToLaunchOnSystemStart(): void {
    tellApplication('launch-at-login:turn', true);
  }

  dontLaunchOnSystemStart(): void {
    tellApplication('launch-at-login:turn', false);
  }
}
