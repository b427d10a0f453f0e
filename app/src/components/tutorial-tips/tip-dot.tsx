import type { ReactNode } from 'react';
import { DOMUtils } from '../../dom-utils';
import { Actions } from '../../flux/actions';
import { WorkspaceStore } from '../../flux/stores/workspace-store';
import { unzoomed } from '../../platform/page-zoom';
import { holdsUnsavedForm } from '../fixed-popover';
import { placeSpotlight } from './tip-backdrop';
import { TipPopoverContents } from './tip-popover-contents';
import { TipsStore } from './tips-store';

export interface TutorialTip {
  readonly title: string;
  /** A text may have marks such as `<strong>`. */
  readonly instructions: ReactNode;
}

export interface TippedControl {
  /** Its name. */
  readonly key: string;
  /** What it has drawn now, if anything. */
  readonly element: () => HTMLElement | undefined;
  /** Whether nothing lies above the sheet that it is part of. */
  readonly isOnTop: () => boolean;
}

/** A control that moves is followed until it has stood still for this many frames. */
const STEADY_FRAMES = 5;
/** A busy window takes its time to lay out a toolbar and to fade it in. */
const LOOKED_FOR_EVERY_MS = 500;
const INSET = 5;
const LEAST_TOP = 10;
/** On a larger control the spotlight falls on the dot. */
const LARGE = 250;

const container = document.createElement('div');
container.className = 'tooltips-container';
document.body.prepend(container);

/** Marks a control that the person does not know yet, and explains it when the pointer is on it. */
export class TipDot {
  private readonly dot = document.createElement('div');
  private readonly stops: readonly (() => void)[];
  private isVisible = false;
  /** Once for each time that the pointer comes to the control. */
  private isExplained = false;
  private isOpen = false;
  private soon: ReturnType<typeof setTimeout> | undefined;
  private following = 0;

  constructor(
    private readonly control: TippedControl,
    private readonly tip: TutorialTip,
  ) {
    this.dot.className = 'tutorial-tip';
    const themes = AppEnv.themes.onDidChangeActiveThemes(() => setTimeout(() => this.place()));
    const place = () => this.place();
    window.addEventListener('resize', place);
    this.stops = [
      TipsStore.listen(() => this.check()),
      WorkspaceStore.listen(() => this.checkSoon()),
      () => themes.dispose(),
      () => window.removeEventListener('resize', place),
    ];
    TipsStore.mountedTip(control.key);
    this.checkSoon();
  }

  /** To be called whenever the control may have moved. */
  place(): void {
    cancelAnimationFrame(this.following);
    this.placeUntilSteady('', 0);
  }

  dispose(): void {
    for (const stop of this.stops) stop();
    clearTimeout(this.soon);
    this.setVisible(false);
    this.dot.remove();
    TipsStore.unmountedTip(this.control.key);
  }

  private checkSoon(delay = 0): void {
    clearTimeout(this.soon);
    this.soon = setTimeout(() => this.check(), delay);
  }

  private check(): void {
    const { key, isOnTop } = this.control;
    const element = this.control.element();
    const isDue =
      TipsStore.isTipVisible(key) &&
      // A finger is only on the control when it wants to use it.
      !WorkspaceStore.isSidebarDrawer() &&
      isOnTop() &&
      element !== undefined;
    const isInSight = isDue && DOMUtils.nodeIsVisible(element);
    this.setVisible(isInSight);
    if (isDue && !isInSight) this.checkSoon(LOOKED_FOR_EVERY_MS);
  }

  private setVisible(isVisible: boolean): void {
    if (isVisible === this.isVisible) return;
    this.isVisible = isVisible;
    if (isVisible) {
      const anchor = anchorOf(this.control.element()!);
      (anchor?.querySelector('.tooltips-container') ?? container).append(this.dot);
      this.place();
      document.addEventListener('mousemove', this.hover);
    } else {
      document.removeEventListener('mousemove', this.hover);
    }
    this.dot.classList.toggle('visible', isVisible);
  }

  private placeUntilSteady(formerPlace: string, steadyFrames: number): void {
    const element = this.control.element();
    if (!this.isVisible || !element) return;
    const { left, top, width } = unzoomed(element.getBoundingClientRect());
    // The toolbar around it has gone, and the dot would stand in the corner of the window.
    if (width === 0) return this.check();
    const anchor = unzoomed((anchorOf(element) ?? document.body).getBoundingClientRect());
    this.dot.style.left = `${left - anchor.left + INSET}px`;
    this.dot.style.top = `${Math.max(top - anchor.top + INSET, LEAST_TOP)}px`;
    const place = `${left} ${top}`;
    const steady = place === formerPlace ? steadyFrames + 1 : 1;
    if (steady === STEADY_FRAMES) return;
    this.following = requestAnimationFrame(() => this.placeUntilSteady(place, steady));
  }

  private readonly hover = ({ target, movementX, movementY }: MouseEvent) => {
    if (this.isOpen) return;
    const element = this.control.element();
    const isOver = Boolean(element?.contains(target as Node));
    // The control has come to a pointer that rests: a growing draft moves its buttons. The tip would take
    // the focus from whoever writes there.
    if (isOver && !movementX && !movementY) return;
    // Whoever has closed it without an answer wants to use the control.
    if (isOver && !this.isExplained && !holdsUnsavedForm(document)) this.explain(element!);
    this.isExplained = isOver;
  };

  private explain(element: HTMLElement): void {
    this.isOpen = true;
    const originRect = this.dot.getBoundingClientRect();
    const size = unzoomed(element.getBoundingClientRect());
    const isLarge = size.width > LARGE || size.height > LARGE;
    const { left, top, width, height } = isLarge ? unzoomed(originRect) : size;
    placeSpotlight(left + width / 2, top + height / 2, size);
    const closing = new AbortController();
    const { signal } = closing;
    const dismissed = () => {
      closing.abort();
      this.isOpen = false;
    };
    // Whoever presses the control does not wait for an explanation, which may not even be drawn yet.
    const close = () => {
      Actions.closePopover();
      dismissed();
    };
    element.addEventListener('mousedown', close, { capture: true, signal });
    Actions.openPopover(
      <TipPopoverContents tipKey={this.control.key} {...this.tip} onDismissed={dismissed} />,
      { originRect, direction: 'down', fallbackDirection: 'up' },
    );
  }
}

/** The part of the window that the dot moves with. */
function anchorOf(element: Element): Element | null {
  return element.closest('[data-tooltips-anchor]');
}
