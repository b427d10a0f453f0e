import { Disposable } from './utils/disposable';

export interface StyleSheetOptions {
  /** The file that the sheet was made from, or a made-up name. There is one sheet for each at most. */
  readonly sourcePath?: string;
  /** Later sheets win: -1 for the client itself, 0 for packages, 1 for the theme, 2 for the accent. */
  readonly priority?: number;
}

/** A sheet with the facts that it was added with. */
export type ManagedStyle = HTMLStyleElement & StyleSheetOptions;

/** The style sheets of this window, in the order in which they may overrule each other. */
export class StyleManager {
  /** Message frames and printing find the sheets by the name of this element. */
  private readonly container = document.createElement('managed-styles');
  private readonly styleOfSource = new Map<string, ManagedStyle>();

  constructor() {
    document.head.append(this.container);
  }

  getStyleElements(): ManagedStyle[] {
    return [...this.container.children] as ManagedStyle[];
  }

  /** A sheet that is there already gets the new text and keeps its place. */
  addStyleSheet(css: string, { sourcePath, priority }: StyleSheetOptions = {}): Disposable {
    let style = sourcePath ? this.styleOfSource.get(sourcePath) : undefined;
    if (style) {
      style.textContent = css;
    } else {
      style = createStyle(css, { sourcePath, priority });
      if (sourcePath) this.styleOfSource.set(sourcePath, style);
      this.insertStyleElementIntoDOM(style);
    }
    const added = style;
    return new Disposable(() => this.removeStyleElement(added));
  }

  insertStyleElementIntoDOM(style: ManagedStyle): void {
    const { priority } = style;
    const successor =
      priority === undefined
        ? undefined
        : this.getStyleElements().find(other => (other.priority ?? -Infinity) > priority);
    this.container.insertBefore(style, successor ?? null);
  }

  removeStyleElement(style: ManagedStyle): void {
    // Its successor from the same source must stay known.
    const { sourcePath } = style;
    if (sourcePath && this.styleOfSource.get(sourcePath) === style) {
      this.styleOfSource.delete(sourcePath);
    }
    style.remove();
  }

  getSnapshot(): ManagedStyle[] {
    return this.getStyleElements();
  }

  restoreSnapshot(styles: readonly ManagedStyle[]): void {
    for (const style of this.getStyleElements()) this.removeStyleElement(style);
    for (const style of styles) this.addStyleSheet(style.textContent ?? '', style);
  }
}

function createStyle(css: string, { sourcePath, priority }: StyleSheetOptions): ManagedStyle {
  const style = Object.assign(document.createElement('style'), { sourcePath, priority });
  if (sourcePath !== undefined) style.setAttribute('source-path', sourcePath);
  if (priority !== undefined) style.setAttribute('priority', String(priority));
  style.textContent = css;
  return style;
}
