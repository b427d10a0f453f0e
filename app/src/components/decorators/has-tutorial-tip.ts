import type { ReactNode } from 'react';
import type { RegisteredComponent } from '../../registries/component-registry';

export interface TutorialTip {
  readonly title: string;
  readonly instructions: ReactNode;
}

/** Explains a control to people who meet it for the first time. Nobody shows these tips yet. */
export function HasTutorialTip<Decorated extends RegisteredComponent>(
  component: Decorated,
  _tip: TutorialTip,
): Decorated {
  if (!component.displayName) {
    throw new Error('To use the HasTutorialTip decorator, your component must have a displayName.');
  }
  return component;
}
