import type { DesktopHost, HostWindow } from '../../../host/contract';
import type { ApplicationCalls, ApplicationRequests } from '../platform/application-requests';
import type { ConfigPersistenceManager } from './config-persistence-manager';
import type { CredentialStore } from './credential-store';

interface PageServices {
  readonly config: ConfigPersistenceManager;
  readonly credentials: CredentialStore;
}

/** Gives all windows the same settings and secrets. */
export function answerPageRequests(host: DesktopHost, { config, credentials }: PageServices): void {
  const { answer, answerNow } = typedAnswers(host);
  const now = () => ({ settings: config.settings, revision: config.revision });

  answerNow('config:set-raw-value', (window, keyPath, value) => {
    config.setRawValue(keyPath, value, window.id);
    return now();
  });
  answerNow('config:set-settings', (window, { settings, revision }) => {
    const isStored = config.setSettings(settings, window.id, revision);
    return { isStored, now: now() };
  });
  config.onChange((settings, sourceId) => {
    for (const window of host.windows) {
      if (window.id !== sourceId) window.send('on-config-reloaded', settings, config.revision);
    }
  });
  answer('credentials:read', () => credentials.read());
  answer('credentials:change', (_window, change) => credentials.change(change));
}

type Handler<Ask extends (...args: any[]) => unknown, Result> = (
  window: HostWindow,
  ...args: Parameters<Ask>
) => Result;

function typedAnswers(host: DesktopHost) {
  return {
    answer<Channel extends keyof ApplicationRequests>(
      channel: Channel,
      handler: Handler<
        ApplicationRequests[Channel],
        Promise<ReturnType<ApplicationRequests[Channel]>>
      >,
    ) {
      host.onPage(channel, handler as (window: HostWindow, ...args: any[]) => unknown);
    },
    answerNow<Channel extends keyof ApplicationCalls>(
      channel: Channel,
      handler: Handler<ApplicationCalls[Channel], ReturnType<ApplicationCalls[Channel]>>,
    ) {
      host.onPageSync(channel, handler as (window: HostWindow, ...args: any[]) => unknown);
    },
  };
}
