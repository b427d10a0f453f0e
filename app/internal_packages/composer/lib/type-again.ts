import { TypedAhead } from 'quenby-exports';
import { flushSync } from 'react-dom';
import type { Session } from './draft-props';
import { isTextField } from './is-text-field';

interface ComposerBody {
  readonly element: HTMLElement;
  /** Null for plain text, which is a field like the others. */
  readonly editor: Parameters<Session['setMountedEditor']>[0];
  focus(): void;
  /** With the caret where it was. */
  goOn(): void;
}

/** Between the recipients and the subject: the sender and the signature. */
const MOST_STEPS_TO_FIELD = 4;

/** Types what the person had typed before there were any fields: Tab led to the next of them. */
export function typeAgain({ parts }: TypedAhead.TypedText, body: ComposerBody): void {
  const keys = parts.flatMap<(typeof parts)[number]>(part =>
    typeof part === 'string' ? part.split(/([\t\n])/).filter(Boolean) : part,
  );
  let hasLeftBody = false;
  for (const key of keys) {
    const isInField = isTextField(document.activeElement!);
    if (isInField) hasLeftBody = body.element.contains(document.activeElement);
    // Behind the text, Tab leads to "Send". Whoever types on then means the text.
    if (key !== '\t' && !isInField) {
      if (hasLeftBody) body.goOn();
      else goToField(body);
    }
    if (typeof key === 'string') type(key, body);
    else flushSync(() => paste(key));
  }
}

/** Elsewhere a text would be lost, or get into the field that was left. */
function goToField(body: ComposerBody) {
  for (let step = 0; step < MOST_STEPS_TO_FIELD; step++) {
    if (isTextField(document.activeElement!)) return;
    type('\t', body);
  }
}

/** The next key finds what this one has done. */
const type = (part: string, body: ComposerBody) => flushSync(() => typeHere(part, body));

function typeHere(part: string, { element, editor, focus }: ComposerBody) {
  const isInBody = () => element.contains(document.activeElement);
  const wasInBody = isInBody();
  if (part === '\t' || (part === '\n' && !wasInBody)) {
    press(part === '\t' ? 'Tab' : 'Enter');
    // The editor would learn only later where its caret is.
    if (!wasInBody && isInBody()) focus();
  } else if (!editor || !wasInBody) {
    document.execCommand('insertText', false, part);
  } else if (part === '\n') {
    editor.insertBreak();
  } else {
    editor.insertText(part);
  }
}

function paste({ texts, files }: TypedAhead.PastedContent) {
  const clipboardData = new DataTransfer();
  for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text);
  for (const file of files) clipboardData.items.add(file);
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  const isTaken = !document.activeElement!.dispatchEvent(event);
  // A plain field only takes what the web engine itself pastes.
  if (!isTaken) document.execCommand('insertText', false, texts['text/plain'] ?? '');
}

function press(key: string) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
  document.activeElement!.dispatchEvent(event);
}
