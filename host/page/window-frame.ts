import type { HostState, PageHost, WindowState } from '../../app/src/platform/host-page';
import { hostChannels } from '../messages/channels';
import type { WindowEdge } from '../window-edge';

/**
 * Stands in for the frame that a frameless window lacks. It is moved by whatever the styles mark
 * with `-webkit-app-region: drag`, and resized at its edges.
 */
export function standInForFrame(host: PageHost) {
  const edges = resizeEdges(host);
  const follow = (state: HostState) => {
    edges.hidden = !isResizedByPage(state.window);
  };
  follow(host.state);
  host.on(hostChannels.state, state => follow(state as HostState));
  document.addEventListener('DOMContentLoaded', () => document.documentElement.append(edges));
  addEventListener('mousedown', event => takeByToolbar(event, host), { capture: true });
}

function isResizedByPage(window: WindowState): boolean {
  return !window.hasFrame && window.isResizable && !window.isMaximized && !window.isFullScreen;
}

/** As with a real title bar, the page itself learns nothing of the press. */
function takeByToolbar(event: MouseEvent, host: PageHost) {
  if (event.button !== 0 || host.state.window.hasFrame || !isDragRegion(event.target)) return;
  event.preventDefault();
  event.stopPropagation();
  const isSecondClick = event.detail === 2;
  if (isSecondClick) host.send(hostChannels.toggleMaximized);
  else host.send(hostChannels.dragWindow, null, placeOf(event));
}

const placeOf = (event: MouseEvent) => ({ x: event.screenX, y: event.screenY });

/** The innermost element that says anything about it decides. */
function isDragRegion(target: EventTarget | null): boolean {
  for (let element = target as Element | null; element; element = element.parentElement) {
    const region = getComputedStyle(element).getPropertyValue('-webkit-app-region');
    if (region === 'drag' || region === 'no-drag') return region === 'drag';
  }
  return false;
}

const THICKNESS = '5px';
const CORNER = '12px';

const EDGES: readonly [WindowEdge, cursor: string, place: Partial<CSSStyleDeclaration>][] = [
  ['top', 'ns-resize', { top: '0', left: '0', right: '0', height: THICKNESS }],
  ['bottom', 'ns-resize', { bottom: '0', left: '0', right: '0', height: THICKNESS }],
  ['left', 'ew-resize', { top: '0', bottom: '0', left: '0', width: THICKNESS }],
  ['right', 'ew-resize', { top: '0', bottom: '0', right: '0', width: THICKNESS }],
  ['top-left', 'nwse-resize', { top: '0', left: '0', width: CORNER, height: THICKNESS }],
  ['top-right', 'nesw-resize', { top: '0', right: '0', width: CORNER, height: THICKNESS }],
  ['bottom-left', 'nesw-resize', { bottom: '0', left: '0', width: CORNER, height: THICKNESS }],
  ['bottom-right', 'nwse-resize', { bottom: '0', right: '0', width: CORNER, height: THICKNESS }],
];

/** Elements of their own, since a message frame at the edge would keep the pointer's events. */
function resizeEdges(host: PageHost): HTMLElement {
  const all = document.createElement('quenby-window-edges');
  for (const [edge, cursor, place] of EDGES) {
    const element = document.createElement('div');
    Object.assign(element.style, { position: 'fixed', zIndex: '2147483647', cursor, ...place });
    element.addEventListener('mousedown', event => {
      if (event.button !== 0) return;
      event.preventDefault();
      event.stopPropagation();
      host.send(hostChannels.dragWindow, edge, placeOf(event));
    });
    all.append(element);
  }
  return all;
}
