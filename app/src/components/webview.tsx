import { useEffect, useRef, useState } from 'react';
import { SUPPORT_EMAIL } from '../config/service-addresses';
import { rootURLForServer } from '../config/service-root';
import { localized } from '../intl';
import { isBrowser } from '../platform/current-platform';
import { GuestPage } from '../platform/guest-page';
import type { GuestNews } from '../platform/host-requests';
import { shellBridge } from '../platform/shell-bridge';
import { RetinaImg } from './retina-img';

interface WebviewProps {
  /** Nothing loads without one. */
  readonly src?: string;
  /** After each load without an error. */
  readonly onDidFinishLoad?: (guest: HTMLIFrameElement) => void;
}

interface WebviewState {
  readonly webviewLoading: boolean;
  readonly ready: boolean;
  /** Stays until the address changes. */
  readonly error: string | null;
}

const WEB_ADDRESS = /^https?:\/\/./i;
const SLOW_AFTER_MS = 3500;

/** By Chromium's word for what went wrong. */
const FAILURE_TEXTS: Readonly<Record<string, string>> = {
  TimedOut: 'The connection timed out.',
  ConnectionClosed: 'The connection was closed.',
  ConnectionReset: 'The connection was reset.',
  ConnectionRefused: 'The connection was refused.',
  NameNotResolved: 'The address could not be found.',
  InternetDisconnected: 'There is no internet connection.',
};

/** A page of the hosted service inside the window, which it can do nothing to. Desktop only. */
export function Webview(props: WebviewProps) {
  return isBrowser() ? null : <HostedPage {...props} />;
}
Webview.displayName = 'Webview';

function HostedPage({ src, onDidFinishLoad }: WebviewProps) {
  const holder = useRef<HTMLIFrameElement>(null);
  const guest = useRef<GuestPage>(null);
  const whenFinished = useRef(onDidFinishLoad);
  whenFinished.current = onDidFinishLoad;
  const [{ webviewLoading, ready, error }, setState] = useState<WebviewState>({
    webviewLoading: false,
    ready: false,
    error: null,
  });

  useEffect(() => {
    if (!src) return undefined;
    let hasFailed = false;
    const fail = (message: string) => {
      hasFailed = true;
      setState({ webviewLoading: false, ready: false, error: message });
    };
    const succeed = () => setState(state => ({ ...state, webviewLoading: false, ready: true }));
    const hear = (news: GuestNews) => {
      switch (news.type) {
        case 'navigated':
          holder.current!.blur();
          if (news.status >= 400) fail(refusalText(news));
          else succeed();
          break;
        case 'failed':
          fail(localized('Could not reach %@. %@', news.url, reasonText(news.reason)));
          break;
        case 'finished':
          if (hasFailed) break;
          succeed();
          whenFinished.current?.(holder.current!);
          break;
        case 'opens':
          openOutside(news.url);
          break;
        case 'says':
          openOutside(news.text);
          console.log('Guest page logged a message:', news.text);
          break;
      }
    };
    setState({ webviewLoading: true, ready: false, error: null });
    const page = new GuestPage(holder.current!, hear);
    guest.current = page;
    page.show(src).catch(AppEnv.reportError);
    return () => page.close();
  }, [src]);

  return (
    <div className="webview-wrap">
      <iframe ref={holder} title="Kestova" />
      <div className={`webview-loading-spinner loading-${webviewLoading}`}>
        <RetinaImg name="inline-loading-spinner.gif" style={{ width: 20, height: 20 }} />
      </div>
      <InitialLoadingCover ready={ready} error={error} onTryAgain={() => guest.current?.reload()} />
    </div>
  );
}

interface InitialLoadingCoverProps {
  readonly ready: boolean;
  readonly error: string | null;
  onTryAgain(): void;
}

function InitialLoadingCover({ ready, error, onTryAgain }: InitialLoadingCoverProps) {
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSlow(true), SLOW_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  const states = [ready && 'ready', error && 'error', isSlow && 'slow'].filter(Boolean);
  const patience = isSlow
    ? localized('Still trying to reach %@…', rootURLForServer('identity'))
    : '';
  return (
    <div className={['webview-cover', ...states].join(' ')}>
      <RetinaImg
        className="spinner"
        name="inline-loading-spinner.gif"
        style={{ width: 20, height: 20 }}
      />
      <p className="message" role="status">
        {error ?? patience}
      </p>
      <button type="button" className="btn try-again" onClick={onTryAgain}>
        {localized('Try Again')}
      </button>
    </div>
  );
}

function refusalText({ url, status }: Extract<GuestNews, { type: 'navigated' }>): string {
  if (!SUPPORT_EMAIL) return localized('Could not reach %@. %@', url, status);
  return localized(
    'Could not reach Kestova. Please try again or contact %@ if the issue persists. (%@: %@)',
    SUPPORT_EMAIL,
    url,
    status,
  );
}

function reasonText(reason: string): string {
  const text = FAILURE_TEXTS[reason];
  return text ? localized(text) : reason;
}

function openOutside(address: string) {
  if (WEB_ADDRESS.test(address)) void shellBridge.openExternal(address);
}
