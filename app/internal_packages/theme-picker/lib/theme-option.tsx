import { EventedIFrame, pressable } from 'quenby-component-kit';
import { localized, type Package } from 'quenby-exports';
import { useLayoutEffect, useRef } from 'react';
import { stylesOfMiniature } from './styles-of-miniature';

interface ThemeOptionProps {
  readonly theme: Package;
  readonly isActive: boolean;
  readonly onChoose: () => void;
}

/** The name of a theme on its own colours, in a document of its own that no other theme reaches. */
export function ThemeOption({ theme, isActive, onChoose }: ThemeOptionProps) {
  const frame = useRef<EventedIFrame>(null);
  useLayoutEffect(() => {
    const inner = frame.current!.element?.contentDocument;
    if (inner) writeMiniature(inner, theme);
  }, [theme]);
  useLayoutEffect(() => {
    const card = frame.current!.element?.contentDocument?.querySelector('.theme-option');
    if (card) card.className = `theme-option active-${isActive}`;
  }, [theme, isActive]);
  return (
    <div
      {...pressable(onChoose)}
      className="clickable-theme-option"
      aria-label={localized(theme.displayName)}
      aria-pressed={isActive}
      onMouseDown={onChoose}
    >
      <EventedIFrame
        ref={frame}
        className={toSelector(theme.name)}
        title={localized(theme.displayName)}
        tabIndex={-1}
        width={115}
        height={70}
      />
    </div>
  );
}

/** Packages are named with letters, digits, ".", "_" and "-": no other character needs a place here. */
function toSelector(name: string): string {
  return `theme-preview-${btoa(name).replaceAll('=', 'z')}`;
}

function writeMiniature(inner: Document, theme: Package) {
  inner.open();
  inner.write(`<!DOCTYPE html>
    <link rel="stylesheet" href="/fonts/inter.css">
    <div class="theme-option">
      <div class="name"></div>
      <div class="swatches"><div></div><div></div><div></div></div>
      <div class="dark-line"></div>
      <div class="light-line"></div>
      <div class="strip"></div>
    </div>`);
  inner.close();
  const style = inner.createElement('style');
  style.textContent = stylesOfMiniature(theme);
  inner.head.append(style);
  inner.querySelector('.name')!.textContent = localized(theme.displayName);
}
