import type { ComponentClass } from 'react';
import type { ComponentFacts } from '../../registries/component-registry';

export type DecoratedClass = ComponentClass<any> & ComponentFacts;

/** Lets the class say the same about itself as another one. */
export function withFactsOf<Class extends DecoratedClass>(
  { displayName, containerRequired, containerStyles }: ComponentFacts,
  target: Class,
): Class {
  return Object.assign(target, { displayName, containerRequired, containerStyles });
}
