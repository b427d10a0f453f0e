// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { DOMWalkers } from './dom-walkers';

const root = document.createElement('div');
root.id = 'A';
// A holds B and C, and C holds D and E, so the letters follow document order.
root.innerHTML = '<p id="B"></p><p id="C"><i id="D"></i><i id="E"></i></p>';
const idsOf = (nodes: Iterable<Node>) => Array.from(nodes, node => (node as Element).id).join('');

it('walks the accepted nodes below the root', () => {
  expect(idsOf(DOMWalkers.walk(root, NodeFilter.SHOW_ELEMENT))).toBe('BCDE');
});

it('walks backwards, ending with the root', () => {
  // Children come last to first and before their parent, so E and D precede C.
  expect(idsOf(DOMWalkers.walkBackwards(root))).toBe('EDCBA');
  expect([...DOMWalkers.walkBackwards(null)]).toEqual([]);
});
