import {
  useEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
} from 'react';
import { createRoot } from 'react-dom/client';
import { Actions, type ComposerOptions } from '../flux/actions';
import { DraftStore } from '../flux/stores/draft-store';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import { isRTL, localized } from '../intl';
import { closeByGoingBack } from '../platform/back-button';
import { isComposing } from '../platform/composing-keys';
import { unzoomed, zoomOfPage } from '../platform/page-zoom';
import { ComponentRegistry, type RegisteredComponent } from '../registries/component-registry';
import {
  isDraftPoppedOut,
  onPoppedOutDraftsChange,
  setDraftPoppedOut,
} from '../services/popped-out-drafts';
import * as TypedAhead from '../services/typed-ahead/typed-ahead';
import { useStores } from './use-stores';

/** In pixels, from the edges of the page. */
const MARGIN = 4;
const SMALLEST = { width: 380, height: 300 };
const LARGEST_LEAVES = 20;

/** So that the person sees the message go. */
const AFTER_SENDING_MS = 150;

/** Shows a draft over the page of the browser build, which has no other windows. */
export function openComposerOverlay(headerMessageId: string, options: ComposerOptions = {}): void {
  const { errorMessage, errorDetail, caret } = options;
  if (!isDraftPoppedOut(headerMessageId)) show(headerMessageId, caret);
  if (errorMessage) void AppEnv.showErrorDialog(errorMessage, { detail: errorDetail });
}

function show(headerMessageId: string, caret: ComposerOptions['caret']) {
  const [Composer] = ComponentRegistry.findComponentsMatching({ role: 'Composer' });
  if (!Composer) {
    console.warn('[composer-overlay] no Composer component registered');
    return;
  }
  const giveFocusBack = TypedAhead.noteFormerFocus();
  setDraftPoppedOut(headerMessageId, true);
  const host = document.createElement('div');
  host.id = `quenby-composer-overlay-${headerMessageId}`;
  document.body.append(host);
  const root = createRoot(host);
  const close = () => setDraftPoppedOut(headerMessageId, false);
  const hasClosed = closeByGoingBack(close);
  const stop = onPoppedOutDraftsChange(() => {
    if (isDraftPoppedOut(headerMessageId)) return;
    stop();
    hasClosed();
    const hadFocus = host.contains(document.activeElement);
    root.unmount();
    host.remove();
    if (hadFocus) giveFocusBack();
  });
  root.render(<Overlay {...{ headerMessageId, caret, Composer, close }} />);
}

interface OverlayProps extends Pick<ComposerOptions, 'caret'> {
  readonly headerMessageId: string;
  readonly Composer: RegisteredComponent;
  /** What has been written is saved. */
  readonly close: () => void;
}

interface Place {
  readonly left?: number;
  readonly top?: number;
  readonly right?: 'auto';
  readonly bottom?: 'auto';
  readonly width?: number;
  readonly height?: number;
}

function Overlay({ headerMessageId, caret, Composer, close }: OverlayProps) {
  const isCompact = useStores([WorkspaceStore], () => WorkspaceStore.isCompactLayout());
  const [isExpanded, setExpanded] = useState(false);
  const [place, setPlace] = useState<Place>({});
  const box = useRef<HTMLElement>(null);
  const closeButton = useRef<HTMLButtonElement>(null);
  const composer = useRef<{ focus(): void }>(null);
  const layout = isCompact ? 'compact' : isExpanded ? 'expanded' : 'docked';
  useEffect(() => setPlace({}), [layout]);
  useCloseWithDraft(headerMessageId, close);
  const title = useSubject(headerMessageId).trim() || localized('New Message');

  const move = (event: PointerEvent<HTMLElement>) => {
    if (layout === 'docked')
      drag(event, box, ({ left, top, width, height }, x, y) => {
        const within = (start: number, limit: number) => Math.max(MARGIN, Math.min(start, limit));
        const [pageWidth, pageHeight] = pageSize();
        setPlace(({ width: chosenWidth, height: chosenHeight }) => ({
          width: chosenWidth,
          height: chosenHeight,
          left: within(left + x, pageWidth - width - MARGIN),
          top: within(top + y, pageHeight - height - MARGIN),
          right: 'auto',
          bottom: 'auto',
        }));
      });
  };
  const resize = (event: PointerEvent<HTMLElement>) =>
    drag(event, box, ({ width, height }, x, y) => {
      const [pageWidth, pageHeight] = pageSize();
      setPlace(former => ({
        ...former,
        width: Math.max(SMALLEST.width, Math.min(width + x, pageWidth - LARGEST_LEAVES)),
        height: Math.max(SMALLEST.height, Math.min(height + y, pageHeight - LARGEST_LEAVES)),
      }));
    });

  /** Tab goes round within the composer. Without another key, nobody would get out by keyboard. */
  const leaveByEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.ctrlKey || event.metaKey) return;
    if (event.defaultPrevented || isComposing(event.nativeEvent)) return;
    // The conversation below would hear it, and close.
    event.stopPropagation();
    closeButton.current!.focus();
  };

  const expandLabel = localized('Expand / restore');
  const closeLabel = localized('Close (draft is saved)');
  return (
    <section
      ref={box}
      className={`quenby-composer-overlay ${layout}`}
      aria-label={title}
      dir={isRTL ? 'rtl' : undefined}
      style={layout === 'docked' ? place : undefined}
      onKeyDown={leaveByEscape}
    >
      <header className="composer-overlay-header" onPointerDown={move}>
        <span dir="auto">{title}</span>
        <button
          className="composer-overlay-expand"
          title={expandLabel}
          aria-label={expandLabel}
          onClick={() => setExpanded(!isExpanded)}
        >
          ⤢
        </button>
        <button
          ref={closeButton}
          className="composer-overlay-close"
          title={closeLabel}
          aria-label={closeLabel}
          onClick={close}
        >
          ✕
        </button>
      </header>
      <div className="composer-overlay-body">
        <Composer
          ref={composer}
          className="composer-full-window"
          headerMessageId={headerMessageId}
          caret={caret}
          onDraftReady={() => composer.current?.focus()}
        />
      </div>
      {layout === 'docked' && <div className="composer-overlay-grip" onPointerDown={resize} />}
    </section>
  );
}

/** Empty until the draft has been read. */
function useSubject(headerMessageId: string): string {
  const [subject, setSubject] = useState('');
  useEffect(() => {
    let stop: (() => void) | undefined;
    let isOpen = true;
    const follow = async () => {
      const session = await DraftStore.sessionForClientId(headerMessageId);
      if (!isOpen) return;
      const show = () => setSubject(session.draft()?.subject ?? '');
      show();
      stop = session.listen(show);
    };
    follow().catch(error => AppEnv.reportError(error));
    return () => {
      isOpen = false;
      stop?.();
    };
  }, [headerMessageId]);
  return subject;
}

/** Once it is sent or deleted, there is nothing left to write. */
function useCloseWithDraft(headerMessageId: string, close: () => void) {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stops = [
      Actions.sendDraft.listen(sent => {
        if (sent === headerMessageId) timer = setTimeout(close, AFTER_SENDING_MS);
      }),
      Actions.destroyDraft.listen(draft => {
        if (draft.headerMessageId === headerMessageId) close();
      }),
    ];
    return () => {
      clearTimeout(timer);
      stops.forEach(stop => stop());
    };
  }, [headerMessageId, close]);
}

/** Also over the frames of messages, which would keep the pointer for themselves. */
function drag(
  event: PointerEvent<HTMLElement>,
  box: RefObject<HTMLElement | null>,
  moved: (from: ReturnType<typeof unzoomed>, x: number, y: number) => void,
) {
  if ((event.target as Element).closest('button')) return;
  event.preventDefault();
  const { pointerId, clientX, clientY } = event;
  const handle: HTMLElement = event.currentTarget;
  const from = unzoomed(box.current!.getBoundingClientRect());
  const zoom = zoomOfPage();
  const end = new AbortController();
  const { signal } = end;
  handle.setPointerCapture(pointerId);
  handle.addEventListener(
    'pointermove',
    now => moved(from, (now.clientX - clientX) / zoom, (now.clientY - clientY) / zoom),
    { signal },
  );
  handle.addEventListener('lostpointercapture', () => end.abort(), { signal });
}

function pageSize(): [width: number, height: number] {
  const zoom = zoomOfPage();
  return [innerWidth / zoom, innerHeight / zoom];
}
