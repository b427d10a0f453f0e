import type { DesktopHost, HostWindow } from '../../../host/contract';
import type {
  ApplicationCalls,
  ApplicationMessages,
  ApplicationRequests,
} from '../platform/application-requests';
import {
  answerQuenbyWindowsNow,
  handleFromQuenbyWindows,
  onFromQuenbyWindows,
} from './trusted-ipc';

type Handler<Args extends unknown[], Result> = (window: HostWindow, ...args: Args) => Result;

/** The pages of the client, as those see them who answer their requests. */
export class ClientPages {
  constructor(private readonly host: Pick<DesktopHost, 'onPage' | 'onPageSync'>) {}

  answer<Channel extends keyof ApplicationRequests>(
    channel: Channel,
    handler: Handler<
      Parameters<ApplicationRequests[Channel]>,
      ReturnType<ApplicationRequests[Channel]> | Promise<ReturnType<ApplicationRequests[Channel]>>
    >,
  ) {
    handleFromQuenbyWindows(this.host, channel, handler);
  }

  /** The page stands still until the handler returns. */
  answerNow<Channel extends keyof ApplicationCalls>(
    channel: Channel,
    handler: Handler<Parameters<ApplicationCalls[Channel]>, ReturnType<ApplicationCalls[Channel]>>,
  ) {
    answerQuenbyWindowsNow(this.host, channel, handler);
  }

  hear<Channel extends keyof ApplicationMessages>(
    channel: Channel,
    handler: Handler<ApplicationMessages[Channel], void>,
  ) {
    onFromQuenbyWindows(this.host, channel, handler);
  }
}
