import type {} from '../global/app-env';
import type { IpcBridge } from '../platform/ipc';
import { LogChannel } from '../utils/log-channel';
import { Actions, type Action } from './actions';
import { modelTypesReviver } from './models/utils/model-json';

const Role = { MAIN: 'default', SECONDARY: 'secondary' } as const;
const TargetWindows = { ALL: 'all', MAIN: 'default' } as const;

type TargetWindow = (typeof TargetWindows)[keyof typeof TargetWindows];

/** For a message that has just been sent to leave the window. */
const SEND_TIME_MS = 100;

const log = new LogChannel('ActionBridge');

/**
 * Repeats actions in other windows, as far as their scope goes: global ones everywhere, those of the
 * main window there.
 */
export class ActionBridge {
  static readonly Role = Role;
  static readonly TargetWindows = TargetWindows;

  readonly initiatorId = AppEnv.getWindowType();
  readonly role = AppEnv.isMainWindow() ? Role.MAIN : Role.SECONDARY;
  /** Of no clock that can be set back: the window would have to wait for as long. */
  private ipcLastSendTime = -Infinity;

  constructor(private readonly ipc: IpcBridge) {
    AppEnv.onBeforeUnload(done => this.mayUnload(done));
    ipc.on('action-bridge-message', (_event, _initiatorId, name: string, json: string) =>
      this.receive(name, json),
    );
    for (const action of Actions.globalActions) this.forwardCalls(action, TargetWindows.ALL);
    if (this.role === Role.MAIN) return;
    for (const action of Actions.mainWindowActions) this.forwardCalls(action, TargetWindows.MAIN);
  }

  private forwardCalls(action: Action, target: TargetWindow): void {
    action.listen((...args) => {
      // It came from another window, and must not go round in circles.
      if (action.firing) action.firing = false;
      else this.forward(action.actionName, target, args);
    });
  }

  private forward(name: string, target: TargetWindow, args: readonly unknown[]): void {
    if (args.some(argument => typeof argument === 'function')) {
      throw new Error(
        'ActionBridge cannot forward action argument of type `function` to another window.',
      );
    }
    log.log(`ActionBridge: ${this.initiatorId} Action Bridge Broadcasting: ${name}`);
    const channel = `action-bridge-rebroadcast-to-${target}`;
    this.ipc.send(channel, this.initiatorId, name, JSON.stringify(args));
    this.ipcLastSendTime = performance.now();
  }

  private receive(name: string, json: string): void {
    if (AppEnv.isEmptyWindow()) throw new Error("Empty windows shouldn't receive IPC messages");
    // In a turn of its own: whatever the message interrupts comes to its end first.
    setTimeout(() => this.repeat(name, json), 0);
  }

  private repeat(name: string, json: string): void {
    log.log(`ActionBridge: ${this.initiatorId} Action Bridge Received: ${name}`);
    const args: unknown[] = JSON.parse(json, modelTypesReviver);
    const action = [...Actions.globalActions, ...Actions.mainWindowActions].find(
      ({ actionName }) => actionName === name,
    );
    if (!action) {
      const receiver = AppEnv.getWindowType();
      throw new Error(`${receiver} received unknown action-bridge event: ${name}`);
    }
    action.firing = true;
    try {
      action(...args);
    } finally {
      // A listener that fails before ours would otherwise keep the next call in this window.
      action.firing = false;
    }
  }

  /** Whether the window can go at once. Else it calls back. */
  private mayUnload(done: () => void): boolean {
    if (performance.now() - this.ipcLastSendTime >= SEND_TIME_MS) return true;
    setTimeout(done, SEND_TIME_MS);
    return false;
  }
}
