import { withFactsOf, type DecoratedClass } from './component-facts';

type Decorator = (base: DecoratedClass) => DecoratedClass;

/** Applies the decorators one after the other. To others the result looks like the component itself. */
export function compose(base: DecoratedClass, ...decorators: readonly Decorator[]): DecoratedClass {
  const { displayName, containerRequired, containerStyles } = base;
  const composed = decorators.reduce((inner, decorate) => decorate(inner), base);
  return withFactsOf({ displayName, containerRequired, containerStyles }, composed);
}
