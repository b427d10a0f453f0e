/*
 * Keeps a list of templates in step with a folder and carries out the template actions. On
 * construction it subscribes to those actions, reads the folder once and then watches it, reading
 * again at each change. The list is replaced rather than altered in place, and trigger then tells
 * the views. Creating and renaming pause the watch, while renames and typed text also wait for
 * each other in a queue. Inserting asks before it replaces what was written, and looks the draft
 * up again afterwards.
 */
import {
  Actions,
  DraftStore,
  Message,
  Platform,
  localized,
  type DraftEditingSession,
} from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import { withPicturesBeside, withPicturesInside } from './template-pictures';
import { aboveRest, isValidName, nameForSubject, ownText, splitBody } from './template-text';
import { copyWelcomeTemplate } from './welcome-template';

const { dialogBridge, filesBridge } = Platform;

export interface Template {
  /** The name of its file. */
  readonly id: string;
  /**
   * The file name without its last extension, so two files can share one name.
   */
  readonly name: string;
  readonly path: string;
  /** Stays when the template gets another name. */
  readonly key: number;
}

type WhenSaved = (template: Template) => void;
type Watch = ReturnType<typeof filesBridge.watch>;

interface InsertedTemplate {
  readonly templateId: string;
  readonly headerMessageId: string;
}

/**
 * Either a draft's id, in which case the other two are ignored, or both a name and contents.
 */
interface NewTemplate {
  readonly headerMessageId?: string;
  readonly name?: string;
  readonly contents?: string;
}

/**
 * Messages that the person has written in advance: one HTML file each, in a folder that other windows
 * and the person themselves may change as well.
 */
class TemplateStoreClass extends QuenbyStore {
  private templates: readonly Template[] = [];
  /**
   * Holds the promise and not the finished watch, so that unwatch can also dispose of one that is
   * still starting.
   */
  private watching: Watch | null = null;
  /**
   * The number of the newest read; an older one that finishes late compares itself with it.
   */
  private lastReading = 0;
  private lastKey = 0;
  /**
   * The end of the queue that inOrder adds to. Failures are caught before they are stored here, so
   * one failed change does not hold up the next.
   */
  private changes: Promise<unknown> = Promise.resolve();

  constructor() {
    super();
    this.listenTo(Actions.insertTemplateId, use => void this.insert(use));
    this.listenTo(Actions.createTemplate, template => void this.create(template));
    this.listenTo(Actions.showTemplates, this.show);
    this.listenTo(Actions.deleteTemplate, name => void this.delete(name));
    this.listenTo(
      Actions.renameTemplate,
      (name, newName) => void this.inOrder(() => this.rename(name, newName)),
    );
    // A constructor cannot wait, so items() is empty until the first read is done.
    void this.begin();
  }

  items(): readonly Template[] {
    return this.templates;
  }

  directory(): string {
    return `${AppEnv.getConfigDirPath()}/templates`;
  }

  watch(): void {
    if (this.watching) return;
    const watching = filesBridge.watch(this.directory(), () => void this.read());
    this.watching = watching;
    watching.catch(error => {
      console.warn('[templates] Changes of other programs will not show', error);
      // Only if it is still the current one: unwatch and watch may have put another in its place
      // before the failure arrived.
      if (this.watching === watching) this.watching = null;
    });
  }

  unwatch(): void {
    this.watching?.then(watch => watch.dispose()).catch(() => {});
    this.watching = null;
  }

  /** Under this name, or the next one with a number that is free. */
  async saveNewTemplate(name: string, contents: string, whenSaved?: WhenSaved): Promise<void> {
    if (!isUsable(name)) return;
    for (let number = 0; ; number++) {
      const freeName = number === 0 ? name : `${name} ${number}`;
      // This knows only the templates in the list. A file that is on disk but not listed yet shows
      // when creating it fails, and then the next number is tried. With "Offer" and "Offer 1"
      // present, the third round writes "Offer 2".
      if (this.templates.some(template => template.name === freeName)) continue;
      const result = await this.writeTemplate(freeName, contents, 'create');
      if (result === 'taken') continue;
      whenSaved?.(this.templateFor(freeName));
      return;
    }
  }

  /** In place of the template that has this name. */
  async saveTemplate(name: string, contents: string, whenSaved?: WhenSaved): Promise<void> {
    await this.writeTemplate(name, contents, 'write');
    whenSaved?.(this.templateFor(name));
  }

  /** What the person has typed, into whatever file the template has by then. */
  writeText(template: Template, text: string): Promise<void> {
    return this.inOrder(() => {
      // Looked up when its turn comes, not when writeText is called: a rename ahead in the queue
      // has given the same key another path by then. A template that is no longer listed keeps the
      // path it came with.
      const { path } = this.templates.find(({ key }) => key === template.key) ?? template;
      return filesBridge.write(path, text);
    });
  }

  /** A text written during a renaming would come back under the old name. */
  private inOrder(change: () => Promise<void>): Promise<void> {
    const result = this.changes.then(change);
    this.changes = result.catch(() => {});
    return result;
  }

  private async begin() {
    // Only a missing folder counts as new, so somebody who has deleted the welcome template does
    // not get it back.
    const isNew = !(await filesBridge.exists(this.directory()));
    if (isNew) {
      await copyWelcomeTemplate(this.directory()).catch(error =>
        console.warn('[templates] There is no welcome', error),
      );
    }
    await this.read();
    this.watch();
  }

  private async read() {
    // Reads can overlap, as the watch and a deletion start them independently. If read 2 begins
    // while read 1 is waiting, read 1 finds 2 in lastReading and leaves the list alone.
    const reading = ++this.lastReading;
    const directory = this.directory();
    try {
      const names = await filesBridge.listFiles(directory);
      // A later one has begun, and knows more.
      if (reading !== this.lastReading) return;
      this.templates = names.filter(name => !name.startsWith('.')).map(id => this.templateIn(id));
      this.trigger();
    } catch {
      void AppEnv.showErrorDialog({
        title: localized('Cannot scan templates directory'),
        message: localized(
          'Quenby was unable to read the contents of your templates directory (%@). You may want to delete this folder or ensure filesystem permissions are set correctly.',
          directory,
        ),
      });
    }
  }

  private templateFor(name: string): Template {
    return this.templateIn(`${name}.html`);
  }

  private templateIn(id: string): Template {
    // A file that is already listed keeps its object and so its key. Otherwise each read would
    // hand out new keys, and the template editor, which is mounted by key, would start over.
    const known = this.templates.find(template => template.id === id);
    // Cuts at the last dot only, and only if something stands before it: "a.b.html" becomes "a.b".
    const name = id.replace(/(.)\.[^.]*$/, '$1');
    return known ?? { id, name, path: `${this.directory()}/${id}`, key: ++this.lastKey };
  }

  private async writeTemplate(
    name: string,
    contents: string,
    operation: 'create' | 'write',
  ): Promise<'taken' | undefined> {
    const template = this.templateFor(name);
    // The list is updated here, so the store's own write need not set off another read.
    this.unwatch();
    try {
      await filesBridge[operation](template.path, contents);
      if (this.templates.some(each => each.name === name)) return undefined;
      // Placed first, which fits the index 0 that the preferences page selects for a new template.
      this.templates = [template, ...this.templates];
      this.trigger();
    } catch (error) {
      // Made by another window, or differs in its capitals only.
      if (operation === 'create' && (error as { code?: string }).code === 'EEXIST') return 'taken';
      tellOfError((error as Error).message);
    } finally {
      // Reached by the early returns as well, so watching resumes whatever the outcome was.
      this.watch();
    }
    return undefined;
  }

  private async create({ headerMessageId, name, contents }: NewTemplate) {
    if (headerMessageId) return this.createFromDraft(headerMessageId);
    if (!name) return tellOfError(localized('You must provide a name for your template.'));
    if (!contents) return tellOfError(localized('You must provide contents for your template.'));
    return this.saveNewTemplate(name, contents, Actions.showTemplates);
  }

  private async createFromDraft(headerMessageId: string) {
    const draft = (await DraftStore.sessionForClientId(headerMessageId)).draft();
    if (!draft) return undefined;
    const name = nameForSubject(draft.subject);
    const contents = ownText(draft.body);
    if (!name) return tellOfError(localized('Give your draft a subject to name your template.'));
    if (!contents) {
      return tellOfError(
        localized('To create a template you need to fill the body of the current draft.'),
      );
    }
    // Comes after the checks, so that no picture is read for a draft that is refused.
    const complete = await withPicturesInside(contents, draft.files);
    return this.saveNewTemplate(name, complete, Actions.showTemplates);
  }

  private show() {
    Actions.switchPreferencesTab('Templates');
    Actions.openPreferences();
  }

  private async delete(name: string) {
    const template = this.templates.find(each => each.name === name);
    // Stays undefined for a name that is not listed, and then no question is asked.
    const isWanted =
      template &&
      (await isConfirmed({
        question: localized('Delete Template?'),
        detail: localized('The template and its file will be permanently deleted.'),
        answer: localized('Delete'),
      }));
    if (!isWanted) return;
    await filesBridge.remove(template.path).catch(() => {});
    // The list follows what is on disk: a file that could not be removed is still shown.
    await this.read();
  }

  private async rename(name: string, newName: string) {
    const template = this.templates.find(each => each.name === name);
    if (!template || !isUsable(newName) || newName === name) return;
    // Takes id, name and path from the new name, but the key from the old template. The new file
    // ends in .html whatever the old one had: "Notes.txt" renamed to "List" becomes "List.html".
    const renamed = { ...this.templateFor(newName), key: template.key };
    this.unwatch();
    try {
      // The new file is made before the old one is removed. If the name is taken, create fails and
      // the old file is untouched; a failure in between leaves two copies rather than none.
      await filesBridge.create(renamed.path, await filesBridge.read(template.path));
      await filesBridge.remove(template.path);
      this.templates = this.templates.map(each => (each.name === name ? renamed : each));
      this.trigger();
    } catch (error) {
      if ((error as { code?: string }).code === 'EEXIST') {
        tellOfError(localized('There is already a template named "%@".', newName));
      }
    } finally {
      this.watch();
    }
  }

  private async insert({ templateId, headerMessageId }: InsertedTemplate) {
    const template = this.templates.find(({ id }) => id === templateId);
    if (!template) return;
    const contents = await filesBridge.readText(template.path).catch(() => null);
    if (contents === null) return;
    const open = await DraftStore.sessionToWriteIn(headerMessageId);
    // Asked before the pictures are unpacked, so a refusal leaves the draft and its files as they
    // were.
    if (!open || !(await mayReplaceText(open))) return;
    const { text, pictures } = await withPicturesBeside(contents, open.draft()?.files ?? []);
    // The person may have taken their time, and sent it.
    const session = await DraftStore.sessionToWriteIn(headerMessageId);
    if (!session) return;
    // Before the text that shows them: sending waits for files that are on their way.
    for (const picture of pictures) Actions.addAttachment({ headerMessageId, ...picture });
    session.focusText?.();
    // Splits the body as it is now, not as it was before the question, so later changes to the
    // signature or quote are kept.
    const [, rest] = splitBody(session.draft()!.body);
    // The caret keeps its line in another text, and the Tab key would pass over the blanks above.
    session.changes.add({ body: '' });
    session.changes.add({ body: rest ? aboveRest(text) + rest : text });
  }
}

export const TemplateStore = new TemplateStoreClass();

/** Asks where somebody would lose what they have written. */
async function mayReplaceText(session: DraftEditingSession): Promise<boolean> {
  const draft = session.draft();
  if (!draft || draft.pristine) return true;
  const [body] = splitBody(draft.body);
  // Pictures are looked for separately, so that a draft with nothing but a picture still leads to
  // the question.
  const isEmpty = !body.includes('<img ') && new Message({ body }).hasEmptyBody();
  if (isEmpty) return true;
  return isConfirmed({
    question: localized('Replace draft contents?'),
    detail: localized(
      'It looks like your draft already has some content. Loading this template will overwrite all draft contents.',
    ),
    answer: localized('Replace contents'),
  });
}

/**
 * Tells the person the reason whenever the result is false, so callers simply stop.
 */
function isUsable(name: string): boolean {
  if (!name) tellOfError(localized('You must provide a template name.'));
  else if (!isValidName(name)) {
    tellOfError(
      localized(
        'Invalid template name! Names can only contain letters, numbers, spaces, dashes, and underscores.',
      ),
    );
  } else return true;
  return false;
}

function tellOfError(message: string): void {
  void AppEnv.showErrorDialog({ title: localized('Template Creation Error'), message });
}

interface Question {
  readonly question: string;
  readonly detail: string;
  readonly answer: string;
}

async function isConfirmed({ question, detail, answer }: Question): Promise<boolean> {
  const { response } = await dialogBridge.showMessageBox({
    type: 'info',
    title: question,
    message: question,
    detail,
    buttons: [answer, localized('Cancel')],
    cancelId: 1,
  });
  // The response is the position in buttons: 0 for the answer, 1 for Cancel. cancelId makes
  // dismissing the dialog count as Cancel too.
  return response === 0;
}
