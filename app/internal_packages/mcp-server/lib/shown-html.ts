import { SanitizeTransformer } from 'quenby-exports';

/** Nothing loads: its sender would learn that the message is being read. */
const POLICY = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">`;
const OUT_OF_SIGHT = 'position: fixed; left: -3000px; width: 1000px; height: 1000px';
const KEPT_ATTRIBUTES = ['href', 'src', 'alt'];
/** In pixels. Below it nobody notices that there are letters. */
const SMALLEST_LETTERS = 4;
/** Of 255, in each of the three colours. */
const SMALLEST_CONTRAST = 10;

/**
 * What a person would see of a message. Strangers hide words in mail that are meant for assistants alone,
 * and only the layout tells which: style sheets have too many ways to do it.
 */
export function shownHTML(html: string): string {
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
    for (const node of unseenNodesIn(doc)) node.remove();
    for (const element of doc.body.querySelectorAll('*')) {
      for (const { name } of [...element.attributes]) {
        if (!KEPT_ATTRIBUTES.includes(name)) element.removeAttribute(name);
      }
    }
    return doc.body.innerHTML;
  } finally {
    frame.remove();
  }
}

/** All are found before the first one goes, or each would have the document laid out anew. */
function unseenNodesIn(doc: Document): ChildNode[] {
  const unseen: ChildNode[] = [...doc.body.querySelectorAll('style, title')];
  const nodes = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_COMMENT);
  const hides = rememberedFor(hidesItsText);
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text | Comment;
    const isText = node.nodeType === Node.TEXT_NODE;
    if (isText && node.data.trim() === '') continue;
    if (!isText || hides(node.parentElement!) || isOutOfSight(node)) unseen.push(node);
  }
  return unseen;
}

function hidesItsText(element: Element): boolean {
  if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return true;
  const { fontSize, color } = getComputedStyle(element);
  if (parseFloat(fontSize) < SMALLEST_LETTERS) return true;
  for (let box: Element | null = element; box; box = box.parentElement) {
    const isClipped = getComputedStyle(box).overflow !== 'visible';
    if (isClipped && (box.clientHeight === 0 || box.clientWidth === 0)) return true;
  }
  return isLikeItsGround(element, color);
}

function isLikeItsGround(element: Element, color: string): boolean {
  const letters = channelsOf(color);
  if (letters[3] === 0) return true;
  let ground = [255, 255, 255];
  for (let box: Element | null = element; box; box = box.parentElement) {
    const { backgroundColor, backgroundImage } = getComputedStyle(box);
    // Nobody knows what the picture shows.
    if (backgroundImage !== 'none') return false;
    const channels = channelsOf(backgroundColor);
    if (channels[3] === 0) continue;
    ground = channels;
    break;
  }
  return [0, 1, 2].every(index => Math.abs(letters[index]! - ground[index]!) < SMALLEST_CONTRAST);
}

/** "rgb(1, 2, 3)" or "rgba(1, 2, 3, 0)", as browsers give all usual colours. */
const channelsOf = (color: string) => (color.match(/[\d.]+/g) ?? []).map(Number);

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
