import { createElement, isValidElement, type ReactNode } from 'react';
import { describe, expect, it } from 'vitest';
import { VirtualDOMUtils, type PruneElement } from './virtual-dom-utils';

const named = (node: ReactNode) =>
  Array.isArray(node) ? 'list' : isValidElement(node) ? node.type : node;
const namesIn = (element: ReactNode, pruneFn?: PruneElement) =>
  Array.from(VirtualDOMUtils.walk({ element, pruneFn }), step => named(step.element));

describe('VirtualDOMUtils.walk', () => {
  const bold = createElement('b', { key: 'b' }, 'y');
  const tree = createElement('div', null, 'x', [bold]);
  const onlyBold: PruneElement = element => element.type === 'b';

  it.each([
    ['nothing', () => false, ['div', 'x', 'list', 'b', 'y']],
    ['the b elements', onlyBold, ['div', 'x', 'list', 'b']],
    ['everything, as by default', undefined, ['div']],
  ])('passes over %s', (_what, pruneFn, names) => {
    expect(namesIn(tree, pruneFn)).toEqual(names);
  });

  it('tells where each node was found', () => {
    const [, first] = VirtualDOMUtils.walk({ element: tree, pruneFn: () => false });
    expect(first).toEqual({ element: 'x', parentNode: tree, childOffset: 0 });
  });

  it('gives an empty list of children as one step', () => {
    expect(namesIn(createElement('div', { children: [] }), () => false)).toEqual(['div', 'list']);
  });
});
