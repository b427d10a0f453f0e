import type { ComponentClass } from 'react';
import type { ComponentFacts, RegisteredComponent } from '../../registries/component-registry';

export type DecoratedClass = ComponentClass<any> & ComponentFacts;

/** Lets the component say the same about itself as another one. */
export function withFactsOf<Decorated extends RegisteredComponent>(
  { displayName, containerRequired, containerStyles }: ComponentFacts,
  target: Decorated,
): Decorated {
  return Object.assign(target, { displayName, containerRequired, containerStyles });
}
