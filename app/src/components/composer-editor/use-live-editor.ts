import { useLayoutEffect, useReducer, useRef, useState } from 'react';
import { withClipboard } from './clipboard';
import type { ComposerEditorProps } from './composer-editor';
import { plugins } from './conversion';
import type { LiveEditor } from './document-model';
import type { EditorChange, EditorOperation } from './editor-value';
import { createLiveEditor } from './live-editor';
import { TypingPause } from './typing-pause';

/** The editor behind a mounted view, which tells the owner of every change and shows what it is given. */
export function useLiveEditor(props: ComposerEditorProps) {
  const { value, propsForPlugins = {} } = props;
  const latest = useRef(props);
  const isMounted = useRef(false);
  /** The toolbar and what floats above the text need an editor that is there. */
  const [isReady, setReady] = useState(false);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [editor] = useState((): LiveEditor => {
    const changed = (change: EditorChange) => {
      if (!isMounted.current) return;
      for (const { onChange } of plugins) onChange?.(editor, () => {});
      redraw();
      latest.current.onChange(change);
    };
    return withClipboard(createLiveEditor(value, changed), (path, contentId) =>
      latest.current.onPictureReceived?.(path, contentId),
    );
  });
  editor.propsForPlugins = propsForPlugins;
  const [typing] = useState(() => new TypingPause(editor));

  useLayoutEffect(() => {
    latest.current = props;
  });
  useLayoutEffect(() => {
    if (!editor.hasGiven(value)) editor.replaceDocument(value);
  }, [editor, value]);

  useLayoutEffect(() => {
    isMounted.current = true;
    setReady(true);
    latest.current.onUpdatedEditor?.(editor);
    return () => {
      isMounted.current = false;
      typing.end();
      const { onUpdatedEditor, onChange } = latest.current;
      onUpdatedEditor?.(null);
      const operations = lastOperations(editor);
      if (operations.length === 0) return;
      const left = { ...editor.value, selection: null, isFocused: false, activeMarks: [] };
      onChange({ operations, value: left });
    };
  }, [editor, typing]);

  return { editor, isMounted, isReady, typing, redraw };
}

/**
 * What the owner has not heard of yet. Mostly only the caret goes: counted as a change of the text, that
 * would be saved once more, over what another window may have written since.
 */
function lastOperations({ operations, selection }: LiveEditor): readonly EditorOperation[] {
  if (!selection) return operations;
  return [...operations, { type: 'set_selection', properties: selection, newProperties: null }];
}
