import { Actions, MessageViewExtension, Platform, type Message } from 'quenby-exports';
import { LinkTrackingMessagePopover } from './link-tracking-message-popover';
import { linkTrackingOf, type TrackedLink } from './link-tracking-metadata';

interface RenderedMessage {
  readonly document: Document;
  readonly message: Message;
  readonly iframe: HTMLIFrameElement;
}

/** Puts a dot behind each link of a sent message: whether anybody has followed it. */
export class LinkTrackingMessageExtension extends MessageViewExtension {
  static override renderedMessageBodyIntoDocument(rendered: RenderedMessage): void {
    const byAddress = new Map<string, TrackedLink[]>();
    for (const link of linkTrackingOf(rendered.message)?.links ?? []) {
      byAddress.set(link.url, [...(byAddress.get(link.url) ?? []), link]);
      byAddress.set(link.redirect_url, [link]);
    }
    if (byAddress.size === 0) return;
    for (const anchor of rendered.document.body.querySelectorAll('a')) {
      const links = byAddress.get(anchor.getAttribute('href') ?? '');
      if (!links) continue;
      // One address can stand in a message more than once, and each link is counted by itself.
      const link = links.length > 1 ? links.shift()! : links[0]!;
      // A look at one's own mail is no click.
      anchor.href = link.url;
      anchor.title = link.url;
      anchor.after(dotFor(link, rendered));
    }
  }
}

function dotFor(link: TrackedLink, { document, message, iframe }: RenderedMessage): HTMLElement {
  const { click_count: clicks, url } = link;
  const dot = document.createElement('img');
  dot.className = 'link-tracking-dot';
  dot.alt = '';
  // The frame has no style sheets of packages.
  dot.style.cssText =
    'margin-bottom: 0.75em; margin-left: 1px; margin-right: 1px; vertical-align: text-bottom; width: 6px;';
  if (clicks > 0) {
    dot.title = `${clicks} ${clicks === 1 ? 'click' : 'clicks'} (${url})`;
    dot.src = pictureAddress('ic-tracking-visited@2x.png');
    dot.style.cursor = 'pointer';
    dot.onmousedown = event => {
      // The popover has the focus now, and closes when that leaves it.
      event.preventDefault();
      Actions.openPopover(<LinkTrackingMessagePopover message={message} linkMetadata={link} />, {
        originRect: Platform.drawnInWindow(iframe, dot.getBoundingClientRect()),
        direction: 'down',
      });
    };
  } else {
    dot.title = `This link has not been clicked (${url})`;
    dot.src = pictureAddress('ic-tracking-unvisited@2x.png');
  }
  return dot;
}

function pictureAddress(file: string): string {
  return Platform.isBrowser()
    ? `${location.origin}/packages/link-tracking/assets/${file}`
    : `quenby://link-tracking/assets/${file}`;
}
