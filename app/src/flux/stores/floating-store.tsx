import { Fragment, useLayoutEffect, type ReactElement, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { QuenbyStore } from '../../global/quenby-store';
import { closeByGoingBack } from '../../platform/back-button';
import { noteFocus } from '../../platform/former-focus';

/**
 * Shows one thing at a time above the window. It is drawn at the top of the document, apart from the view
 * that asks for it, which may cut it off or go away.
 */
export class FloatingStore extends QuenbyStore {
  isOpen = false;
  private readonly container: HTMLElement;
  private readonly root;
  private giveFocusBack = () => {};
  private hasClosed = () => {};
  private openedCount = 0;
  /** One call may follow another before anything is drawn. */
  private whenDrawn: (() => void)[] = [];

  constructor(containerName: string) {
    super();
    this.container = document.createElement(containerName);
    document.body.prepend(this.container);
    this.root = createRoot(this.container);
  }

  /** In place of what is open. */
  protected open(content: ReactElement, whenOpen?: () => void): void {
    if (this.isOpen) {
      this.close(() => this.open(content, whenOpen));
      return;
    }
    this.giveFocusBack = noteFocus();
    // The same content starts afresh each time.
    this.draw(<Fragment key={++this.openedCount}>{content}</Fragment>, () => {
      this.change(true, whenOpen);
    });
  }

  protected close(whenClosed?: () => void): void {
    const hadFocus = this.container.contains(document.activeElement);
    this.draw(null, () => {
      // Without it, what the person types next would be taken for shortcuts.
      if (hadFocus && document.activeElement === document.body) this.giveFocusBack();
      this.change(false, whenClosed);
    });
  }

  /** The person has gone back, in a browser or by a telephone's gesture. */
  protected goBack(): void {
    this.close();
  }

  private change(isOpen: boolean, callback?: () => void) {
    this.isOpen = isOpen;
    this.hasClosed();
    this.hasClosed = isOpen ? closeByGoingBack(() => this.goBack()) : () => {};
    this.trigger();
    callback?.();
  }

  private draw(content: ReactNode, whenDrawn: () => void) {
    this.whenDrawn.push(whenDrawn);
    const report = () => {
      for (const callback of this.whenDrawn.splice(0)) callback();
    };
    this.root.render(<Drawn report={report}>{content}</Drawn>);
  }
}

function Drawn({
  report,
  children,
}: {
  readonly report: () => void;
  readonly children: ReactNode;
}) {
  useLayoutEffect(report, [report]);
  return children;
}
