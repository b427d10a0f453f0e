import { SanitizeTransformer } from 'quenby-exports';

/** Nothing loads: its sender would learn that the message is being read. */
const POLICY = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">`;
const OUT_OF_SIGHT =
  'position: fixed; left: -3000px; width: 1000px; height: 1000px; color-scheme: light';
const KEPT_ATTRIBUTES = ['href', 'src', 'alt'];
const NODES_AT_ONCE = 1000;
/** In pixels. Below it nobody notices that there are letters. */
const SMALLEST_LETTERS = 4;
/** Of 255, in each of the three colours. */
const SMALLEST_CONTRAST = 10;

/** What a person would see of a message. Strangers hide words in mail that are meant for assistants alone. */
export function shownHTML(html: string): Promise<string> {
  return withoutHidden(html, body => {
    for (const element of body.querySelectorAll('*')) {
      for (const { name } of [...element.attributes]) {
        if (!KEPT_ATTRIBUTES.includes(name)) element.removeAttribute(name);
      }
    }
  });
}

/**
 * A text without the words that nobody would see. Only the layout tells which: style sheets have too many ways to
 * hide them.
 *
 * @param finish changes what is left
 */
export async function withoutHidden(
  html: string,
  finish?: (body: HTMLElement) => void,
): Promise<string> {
  const frame = Object.assign(document.createElement('iframe'), { tabIndex: -1 });
  // Before it is in the document: no script may ever run in there.
  frame.setAttribute('sandbox', 'allow-same-origin');
  frame.style.cssText = OUT_OF_SIGHT;
  document.body.append(frame);
  try {
    const doc = frame.contentDocument!;
    doc.open();
    doc.write(POLICY + SanitizeTransformer.runSync(html));
    doc.close();
    // A message that is made for dark windows as well would write in white, on what is no ground of its own.
    doc.documentElement.style.setProperty('color-scheme', 'light', 'important');
    for (const node of await unseenNodesIn(doc)) node.remove();
    finish?.(doc.body);
    return doc.body.innerHTML;
  } finally {
    frame.remove();
    paintedColors.clear();
  }
}

/** All are found before the first one goes, or each would have the document laid out anew. */
async function unseenNodesIn(doc: Document): Promise<ChildNode[]> {
  // Until it is laid out, letters that are measured by the window have no size.
  doc.body.getBoundingClientRect();
  const unseen: ChildNode[] = [...doc.body.querySelectorAll('style, title')];
  const nodes = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_COMMENT);
  const hides = rememberedFor(hidesItsText);
  for (let looked = 1; nodes.nextNode(); looked++) {
    // So that the window goes on meanwhile: a very large message takes half a minute.
    if (looked % NODES_AT_ONCE === 0) await new Promise(resolve => setTimeout(resolve));
    const node = nodes.currentNode as Text | Comment;
    const isText = node.nodeType === Node.TEXT_NODE;
    if (isText && node.data.trim() === '') continue;
    if (!isText || hides(node.parentElement!) || isOutOfSight(node)) unseen.push(node);
  }
  return unseen;
}

function hidesItsText(element: Element): boolean {
  if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return true;
  if (parseFloat(getComputedStyle(element).fontSize) < SMALLEST_LETTERS) return true;
  for (let box: Element | null = element; box; box = box.parentElement) {
    const { overflow, display } = getComputedStyle(box);
    // What lies in a line has no box that could cut anything off.
    const isClipped = overflow !== 'visible' && !['inline', 'contents'].includes(display);
    if (isClipped && Math.min(box.clientHeight, box.clientWidth) < SMALLEST_LETTERS) return true;
  }
  return isLikeItsGround(element);
}

function isLikeItsGround(element: Element): boolean {
  const letters = channelsOf(getComputedStyle(element).webkitTextFillColor);
  if (letters[3] === 0) return !isCutOutOfPicture(element);
  const ground = groundOf(element);
  if (!ground) return false;
  const painted = paintedOn(ground, letters);
  return ground.every((channel, index) => Math.abs(painted[index]! - channel) < SMALLEST_CONTRAST);
}

/** Headings in a run of colours are transparent letters, through which their ground shows. */
function isCutOutOfPicture(element: Element): boolean {
  const { backgroundClip, backgroundImage } = getComputedStyle(element);
  return backgroundClip === 'text' && backgroundImage !== 'none';
}

/** Red, green and blue behind an element's text; null when it is a picture, of which nobody knows what it shows. */
function groundOf(element: Element | null): readonly number[] | null {
  if (!element) return [255, 255, 255];
  const { backgroundColor, backgroundImage } = getComputedStyle(element);
  if (backgroundImage !== 'none') return null;
  const color = channelsOf(backgroundColor);
  if (color[3] === 255) return color.slice(0, 3);
  const below = groundOf(element.parentElement);
  return below && paintedOn(below, color);
}

function paintedOn(ground: readonly number[], color: readonly number[]): readonly number[] {
  const share = color[3]! / 255;
  return ground.map((channel, index) => channel * (1 - share) + color[index]! * share);
}

/** By their text, and only for one message: a stranger could name thousands. */
const paintedColors = new Map<string, readonly number[]>();
let pixel: CanvasRenderingContext2D | null = null;

/** Red, green, blue and how much it covers, each of 255: what the screen shows, in whichever words a colour is given. */
function channelsOf(color: string): readonly number[] {
  const known = paintedColors.get(color);
  if (known) return known;
  pixel ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
  pixel.clearRect(0, 0, 1, 1);
  pixel.fillStyle = color;
  pixel.fillRect(0, 0, 1, 1);
  const channels = [...pixel.getImageData(0, 0, 1, 1).data];
  paintedColors.set(color, channels);
  return channels;
}

function isOutOfSight(node: ChildNode): boolean {
  const range = node.ownerDocument!.createRange();
  range.selectNode(node);
  const { width, height, right, bottom } = range.getBoundingClientRect();
  return width === 0 || height === 0 || right <= 0 || bottom <= 0;
}

function rememberedFor<Item extends object>(ask: (item: Item) => boolean): typeof ask {
  const answers = new Map<Item, boolean>();
  return item => {
    const answer = answers.get(item) ?? ask(item);
    answers.set(item, answer);
    return answer;
  };
}
