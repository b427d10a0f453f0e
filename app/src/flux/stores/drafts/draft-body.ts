import { ComposerSupport } from 'quenby-component-kit';
import type { EditorValue, LiveEditor } from '../../../components/composer-editor/composer-support';
import { Message } from '../../models/message';

/** A draft that somebody is writing, with its text in two forms: as HTML and as the editor has it. */
export interface EditedDraft extends Message {
  body: string;
  bodyEditorState: EditorValue;
}

/**
 * The text of a draft that is being written. Each form is made from the other when somebody asks for
 * it: whoever types only changes the editor's.
 */
export class DraftBody {
  /** The editor that shows the text now. */
  mountedEditor: LiveEditor | null = null;
  /** None when only the editor's form is up to date. */
  private html: string | null;
  /** None when it has to be made from the HTML. */
  private editorValue: EditorValue | null = null;

  constructor(html: string) {
    this.html = html;
  }

  getHtml(): string {
    this.html ??= ComposerSupport.Conversion.convertToHTML(this.editorValue);
    return this.html;
  }

  setHtml(html: string): void {
    if (html === this.html) return;
    this.html = html;
    this.editorValue = this.mountedEditor && this.showIn(this.mountedEditor, html);
  }

  getEditorValue(): EditorValue {
    this.editorValue ??= ComposerSupport.Conversion.convertFromHTML(this.html);
    return this.editorValue;
  }

  setEditorValue(value: EditorValue): void {
    // After a mere step of the caret the HTML still holds.
    if (value.children !== this.editorValue?.children) this.html = null;
    this.editorValue = value;
  }

  private showIn(editor: LiveEditor, html: string): EditorValue {
    const { convertFromHTML, convertToShapeWithoutContent } = ComposerSupport.Conversion;
    const value = convertFromHTML(html);
    try {
      return editor.replaceDocument(value);
    } catch (error) {
      const failure = new Error('Unable to insert fragment into existing document.', {
        cause: error,
      });
      AppEnv.reportError(failure, {
        existing: convertToShapeWithoutContent({ children: editor.children }),
        inserted: convertToShapeWithoutContent(value),
      });
      return value;
    }
  }
}

const bodies = new WeakMap<Message, DraftBody>();

/**
 * All states of a draft share one text: a view that still has an older one shows the same. The two forms
 * are hidden from whoever goes through the members, such as a comparison: it would make them anew.
 */
export function bindBody(draft: Message, body: DraftBody): EditedDraft {
  bodies.set(draft, body);
  return Object.defineProperties(draft as EditedDraft, {
    body: {
      get: () => body.getHtml(),
      set: (html: string) => body.setHtml(html),
      enumerable: false,
      configurable: true,
    },
    bodyEditorState: {
      get: () => body.getEditorValue(),
      set: (value: EditorValue) => body.setEditorValue(value),
      enumerable: false,
      configurable: true,
    },
  });
}

/** The draft's next state, to be changed. */
export function fastCloneDraft(draft: EditedDraft): EditedDraft {
  const { body: _, ...members } = Message.attributes;
  const next = new Message();
  for (const name of Object.keys(members)) {
    (next as unknown as Record<string, unknown>)[name] = draft[name as keyof Message];
  }
  return bindBody(next, bodies.get(draft)!);
}
