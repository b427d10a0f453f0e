import { localized, withDots } from '../../intl';
import type { MenuItem } from '../../platform/context-menu';
import { clipboardBridge } from '../../platform/clipboard-bridge';
import { isMac } from '../../platform/current-platform';
import { menuBridge } from '../../platform/menu-bridge';
import { drawnInWindow } from '../../platform/page-zoom';
import { shellBridge } from '../../platform/shell-bridge';
import { copyImage, saveImage } from './frame-images';
import { closestWith } from './frame-links';

const WEB_SEARCH = 'https://www.google.com/search';

/** A text that is longer is cut when a menu names it. */
const LONGEST_PREVIEW = 45;

const SEPARATOR: MenuItem = { type: 'separator' };

/** Offers what can be done with the link, the picture and the text below the pointer. */
export function showMenuOfFrame(frame: HTMLIFrameElement, event: MouseEvent): void {
  event.preventDefault();
  const link = closestWith('href', event);
  const image = closestWith('src', event);
  const template = [
    ...(link ? [...linkItems(link.getAttribute('href')!), SEPARATOR] : []),
    ...(image ? [...imageItems(image.getAttribute('src')!), SEPARATOR] : []),
    ...textItems(textBelow(frame, link ?? event.target)),
    ...(isMac() ? [SEPARATOR] : []),
  ];
  const point = { left: event.clientX, top: event.clientY, width: 0, height: 0 };
  const { left: clientX, top: clientY } = drawnInWindow(frame, point);
  window.__quenbyLastContextEvent = { clientX, clientY };
  menuBridge.popupTemplate(template);
}

function linkItems(href: string): MenuItem[] {
  const open = () => AppEnv.windowEventHandler.openLink({ href });
  const copy = (text: string) => () => clipboardBridge.writeText(text);
  return href.startsWith('mailto')
    ? [
        { label: localized('Compose New Message'), click: open },
        { label: localized('Copy Email Address'), click: copy(href.split('mailto:').pop()!) },
      ]
    : [
        { label: localized('Open Link'), click: open },
        { label: localized('Copy Link Address'), click: copy(href) },
      ];
}

function imageItems(address: string): MenuItem[] {
  return [
    { label: withDots(localized('Save Image')), click: () => saveImage(address) },
    { label: localized('Copy Image'), click: () => copyImage(address) },
  ];
}

function textItems(text: string): MenuItem[] {
  if (!text) return [];
  const preview = text.length > LONGEST_PREVIEW ? `${text.slice(0, LONGEST_PREVIEW - 3)}...` : text;
  const search = `${WEB_SEARCH}?q=${encodeURIComponent(text)}`;
  return [
    { label: localized('Copy'), click: () => clipboardBridge.writeText(text) },
    {
      label: localized("Search Google for '%@'", preview),
      click: () => shellBridge.openExternal(search),
    },
    ...(isMac()
      ? [
          {
            label: localized('Look Up “%@”', preview),
            click: () => shellBridge.openExternal(`dict://${encodeURIComponent(text)}`),
          },
        ]
      : []),
  ];
}

/** What is selected, else what stands there. */
function textBelow(frame: HTMLIFrameElement, target: EventTarget | null): string {
  const selection = frame.contentDocument!.getSelection();
  const selected = selection?.rangeCount ? String(selection.getRangeAt(0)) : '';
  return (selected || (target as HTMLElement | null)?.innerText || '').trim();
}
