/*
 * Reads a template's file into an editor value and writes edits back, one write after another. The
 * hook keeps the value on the screen in React state, while a TemplateText object beside it holds
 * what has not been written yet. Saving happens on request, before the window unloads and when the
 * component goes away.
 */
import { ComposerSupport } from 'quenby-component-kit';
import { Platform, localized } from 'quenby-exports';
import { useEffect, useState } from 'react';
import { TemplateStore, type Template } from './template-store';

const { convertFromHTML, convertToHTML } = ComposerSupport.Conversion;
const { filesBridge } = Platform;

/** The text of a template's file while it is edited. */
class TemplateText {
  /** What the editor has that the file does not. */
  private unsaved: ComposerSupport.EditorValue | null = null;
  private saving: Promise<void> = Promise.resolve();

  constructor(private readonly template: Template) {}

  change(value: ComposerSupport.EditorValue) {
    this.unsaved = value;
  }

  get isSaved(): boolean {
    return this.unsaved === null;
  }

  /** One at a time, or an older text could be the last one. */
  save(): Promise<void> {
    this.saving = this.saving.then(async () => {
      const value = this.unsaved;
      if (!value) return;
      // Emptied before the write begins, so that a change made during it is seen as new and not
      // wiped afterwards.
      this.unsaved = null;
      try {
        await TemplateStore.writeText(this.template, convertToHTML(value));
      } catch (error) {
        // A change made during the failed write is newer and stays. Without one the failed text
        // comes back, and the next save tries it again.
        this.unsaved ??= value;
        const { message } = error as Error;
        void AppEnv.showErrorDialog(localized('The template could not be saved. %@', message));
      }
    });
    return this.saving;
  }
}

/** Saves when the person leaves the text, in whatever way. */
export function useTemplateText(template: Template | undefined) {
  // Made once, for the template of the first render: another template passed later has no effect
  // until the component is mounted anew.
  const [text] = useState(() => template && new TemplateText(template));
  const [value, setValue] = useState(() => convertFromHTML(''));
  const [state, setState] = useState<'loading' | 'editable' | 'unreadable'>('loading');

  useEffect(() => {
    let isShown = true;
    template &&
      filesBridge.readText(template.path).then(
        html => {
          if (!isShown) return;
          setValue(convertFromHTML(html));
          setState('editable');
        },
        () => isShown && setState('unreadable'),
      );
    return () => {
      isShown = false;
    };
  }, []);

  useEffect(() => {
    if (!text) return undefined;
    // Answers true when nothing waits to be written. Otherwise it answers false and calls done
    // after the save.
    const saveBeforeEnd = (done: () => void) => {
      if (text.isSaved) return true;
      void text.save().then(done);
      return false;
    };
    AppEnv.onBeforeUnload(saveBeforeEnd);
    return () => {
      AppEnv.removeUnloadCallback(saveBeforeEnd);
      void text.save();
    };
  }, [text]);

  return {
    value,
    state,
    change(change: ComposerSupport.EditorChange) {
      setValue(change.value);
      if (!ComposerSupport.leavesTextAlone(change)) text?.change(change.value);
    },
    save: () => void text?.save(),
  };
}
