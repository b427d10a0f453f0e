// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { StyleManager } from './style-manager';

let styles: StyleManager;
// Each manager appends a container to the head, so the one from the test before has to go first.
beforeEach(() => {
  document.head.replaceChildren();
  styles = new StyleManager();
});

const texts = () => styles.getStyleElements().map(({ textContent }) => textContent!.slice(3, -3));

it('puts stronger sheets behind weaker ones, and equals in the order of their coming', () => {
  for (const [css, priority] of [
    ['theme', 1],
    ['its colours', 1],
    ['list', 0],
    ['core', -1],
  ] as const)
    styles.addStyleSheet(`/* ${css} */`, { priority });
  // A newcomer goes before the first sheet of strictly higher priority, so 'its colours' lands
  // behind 'theme', its equal.
  expect(texts()).toEqual(['core', 'list', 'theme', 'its colours']);
});

it('replaces the text of a source where it stands, until somebody removes it', () => {
  const first = styles.addStyleSheet('/* old */', { sourcePath: '/a.less', priority: 0 });
  styles.addStyleSheet('/* theme */', { priority: 1 });
  styles.addStyleSheet('/* new */', { sourcePath: '/a.less', priority: 2 });
  // The priority of 2 has no effect here, since the existing element keeps its place and its 0.
  expect(texts()).toEqual(['new', 'theme']);
  first.dispose();
  styles.addStyleSheet('/* again */', { sourcePath: '/a.less', priority: 2 });
  expect(texts()).toEqual(['theme', 'again']);
});

it('restores what was there at another time', () => {
  const list = styles.addStyleSheet('/* list */', { sourcePath: '/list.less', priority: 0 });
  styles.addStyleSheet('/* theme */', { sourcePath: '/theme.less', priority: 1 });
  // The snapshot holds the elements themselves, and a removed one still carries its text, source
  // and priority for the restoring.
  const snapshot = styles.getSnapshot();
  list.dispose();
  styles.addStyleSheet('/* other */', { priority: 2 });
  styles.restoreSnapshot(snapshot);
  expect(styles.getStyleElements().map(style => [style.sourcePath, style.priority])).toEqual([
    ['/list.less', 0],
    ['/theme.less', 1],
  ]);
});
