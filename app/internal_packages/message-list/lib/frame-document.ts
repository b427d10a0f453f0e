import {
  Platform,
  QuotedHTMLTransformer,
  RemoteContentPolicy,
  partLongWords,
} from 'quenby-exports';
import {
  chooseEmailDarkStrategy,
  DARK_RULES_WITH_PICTURES,
  turnLightParts,
  type DarkStrategy,
} from './email-dark-mode';
import EmailFrameStylesStore from './email-frame-styles-store';
import { followDirection, forgetFrameHeight } from './frame-layout';

export interface FrameContent {
  /** As the body processor gives it: with the mark in front when remote content is blocked. */
  readonly content: string;
  readonly isPlainText: boolean;
  readonly showQuotedText: boolean;
}

/** The policy of the window reaches in here, too, and allows scripts and framed pages of our own. */
const POLICY_WITH_REMOTE_CONTENT = "script-src 'none'; frame-src 'none'";

/** Chromium looks up where links lead before anybody follows them, which tells the sender. */
const NO_LOOKUPS = '<meta http-equiv="x-dns-prefetch-control" content="off">';

/**
 * Pictures that may not load leave their place empty, instead of a sign that something is broken. One
 * that names its size keeps its proportions: the drawing has none of its own. Where words stand in its
 * place, these take the colours of the text around them.
 */
const STYLE_OF_BLOCKED = `
img[src="#"] {
  filter: none !important;
  &:is(:not([alt]), [alt=""]) {
    content: url("data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7");
    &[width][height] {
      content: url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg'/%3E");
    }
  }
}`;

/**
 * What is important in a layer prevails over whatever a message says. Some show everything there is, and the
 * text of a style sheet would stand above theirs. Others want to be as high as their frame, which then never
 * hears that their pictures have made them higher, or stay hidden until a script of theirs has run. And words of
 * many pages must keep the places where a line can end.
 */
const PREVAILING_RULES = `@layer {
style { display: none !important }
wbr { display: inline !important }
html, body { height: auto !important; min-height: 0 !important; visibility: visible !important }
}`;

const CLASS_OF_STRATEGY: Readonly<Record<DarkStrategy, string>> = {
  invert: 'qz-invert',
  'native-dark': 'qz-native-dark',
  plain: 'qz-plain-dark',
};

/** Writes a message into its frame, in a document that begins with what it may load. */
export function writeDocument(frame: HTMLIFrameElement, doc: Document, message: FrameContent) {
  const { isPlainText } = message;
  const id = isPlainText ? 'inbox-plain-wrapper' : 'inbox-html-wrapper';
  const { policy, styles, html } = prepared(message);
  doc.open();
  doc.write(
    '<!DOCTYPE html>',
    `<meta http-equiv="Content-Security-Policy" content="${policy}">`,
    NO_LOOKUPS,
    `<style>${PREVAILING_RULES}${EmailFrameStylesStore.styles()}${styles}</style>`,
    `<div id="${id}" class="platform-${Platform.getPlatform()}">${isPlainText ? '' : html}</div>`,
  );
  doc.close();
  matchAppColorScheme(doc, frame);

  const wrapper = doc.getElementById(id);
  if (wrapper) {
    if (isPlainText) writeLines(wrapper, html);
    else forgetFrameHeight(wrapper);
    wrapper.setAttribute('role', 'document');
    // Only now: the browser would look for the first letter anew with each element that is written.
    wrapper.setAttribute('dir', 'auto');
    followDirection(wrapper);
  }
  markBody(doc, isPlainText);
}

/** Line breaks as elements, which is how `innerText` writes them, would take a hundred times as long. */
function writeLines(wrapper: Element, text: string): void {
  for (const [line] of text.matchAll(/[^\n]+\n*|\n+/g)) wrapper.append(line);
  partLongWords(wrapper);
}

/** Whatever the message declares: its scroll bars and form fields are part of our window. */
export function matchAppColorScheme(doc: Document, frame: HTMLIFrameElement): void {
  const { colorScheme } = getComputedStyle(frame);
  doc.documentElement.style.setProperty('color-scheme', colorScheme, 'important');
}

function prepared({ content, isPlainText, showQuotedText }: FrameContent) {
  const { REMOTE_CONTENT_BLOCKED_MARKER, isRemoteContentBlocked } = RemoteContentPolicy;
  const isBlocked = isRemoteContentBlocked(content);
  const body = isBlocked ? content.slice(REMOTE_CONTENT_BLOCKED_MARKER.length) : content;
  return {
    policy: isBlocked
      ? RemoteContentPolicy.remoteContentBlockedPolicy()
      : POLICY_WITH_REMOTE_CONTENT,
    styles: isBlocked ? STYLE_OF_BLOCKED : DARK_RULES_WITH_PICTURES,
    html:
      showQuotedText || isPlainText
        ? body
        : QuotedHTMLTransformer.removeQuotedHTML(body, { keepIfWholeBodyIsQuote: true }),
  };
}

/** Tells the style sheet how to show the message. Needs the written document, to see its colours. */
function markBody(doc: Document, isPlainText: boolean): void {
  const { classList } = doc.body;
  if (EmailFrameStylesStore.restrictsWidth()) classList.add('restrict-width');
  if (EmailFrameStylesStore.isDarkView()) {
    const strategy = chooseEmailDarkStrategy(doc, isPlainText);
    classList.add(CLASS_OF_STRATEGY[strategy]);
    if (strategy === 'native-dark') turnLightParts(doc);
  }
  if (document.body.classList.contains('qz-drawer')) classList.add('qz-narrow');
}
