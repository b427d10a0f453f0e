import { Fragment, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { unzoomed } from '../../platform/page-zoom';
import type { LiveEditor } from './document-model';
import type { ComposerEditorPlugin } from './editor-plugin';
import type { EditorValue } from './editor-value';

/** Opening a draft must not wait for it. */
const SHOWN_AFTER_MS = 400;

interface ComposerEditorToolbarProps {
  readonly editor: LiveEditor;
  readonly plugins: readonly ComposerEditorPlugin[];
  readonly value: EditorValue;
}

/** Fades in above the text, and stays in view while a long text is scrolled. */
export function ComposerEditorToolbar(props: ComposerEditorToolbarProps) {
  const [isShown, setShown] = useState(false);
  const outer = useRef<HTMLDivElement>(null);
  const floating = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const timer = setTimeout(() => setShown(true), SHOWN_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  useLayoutEffect(
    () => (isShown ? keepInView(outer.current!, floating.current!) : undefined),
    [isShown],
  );

  return (
    <div ref={outer} className="RichEditor-toolbar">
      <div ref={floating} className="floating-container">
        <div className={`inner display-deferrable${isShown ? '' : ' deferred'}`}>
          {isShown && <Sections {...props} />}
        </div>
      </div>
    </div>
  );
}

function Sections({ editor, plugins, value }: ComposerEditorToolbarProps) {
  const sections = plugins.filter(({ toolbarComponents = [] }) => toolbarComponents.length > 0);
  return sections.map(({ toolbarComponents = [], toolbarSectionClass: className }, index) => (
    <Fragment key={index}>
      {toolbarComponents.map((Control, position) => (
        <Control key={position} editor={editor} value={value} className={className} />
      ))}
      {index < sections.length - 1 && (
        <div className={className ? `divider ${className}` : 'divider'} />
      )}
    </Fragment>
  ));
}

const scrollRegions = () => document.querySelectorAll('.scroll-region-content');

/** Moves the controls within the place that they have in the layout, but never below the text. */
function keepInView(outer: HTMLElement, floating: HTMLElement): () => void {
  const region = outer.closest<HTMLElement>('.scroll-region-content');
  // Or the caret would go on below the controls when the text is scrolled up to it.
  const keepClear = (height: string) => region?.style.setProperty('scroll-padding-top', height);
  const follow = () => {
    // Anew each time: a message in a box of its own can be moved and enlarged.
    const topLimit = region ? unzoomed(region.getBoundingClientRect()).top : 0;
    const { top, height } = unzoomed(outer.getBoundingClientRect());
    const isAbove = top < topLimit;
    const lowest = outer.parentElement!.clientHeight - height;
    floating.style.position = isAbove ? 'absolute' : 'relative';
    floating.style.top = `${isAbove ? Math.min(lowest, topLimit - top) : 0}px`;
  };
  const takeHeight = () => {
    outer.style.height = `${floating.clientHeight}px`;
    keepClear(outer.style.height);
    follow();
  };
  takeHeight();
  const resizes = new ResizeObserver(takeHeight);
  resizes.observe(floating);
  if (region) resizes.observe(region);
  for (const region of scrollRegions()) region.addEventListener('scroll', follow);
  return () => {
    resizes.disconnect();
    keepClear('');
    for (const region of scrollRegions()) region.removeEventListener('scroll', follow);
  };
}
