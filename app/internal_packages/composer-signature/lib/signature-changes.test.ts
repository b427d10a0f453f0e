/*
 * Tests which of several overlapping edits ends up in the signature store, and when the person is
 * asked before typed HTML is lost. A page in this process supplies the config, while style
 * inlining and the message box are replaced, so that a test decides when inlining ends and which
 * button is pressed. Each test starts with the signatures `a` and `b`, whose bodies no template
 * has made.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';

/**
 * Hoisted because `vi.mock` calls are moved to the top of the file, above ordinary constants.
 */
const { inlined, answers } = vi.hoisted(() => ({
  /** How the styles of each text get inlined, by the text. */
  inlined: new Map<string, (html: string) => void>(),
  answers: [] as number[],
}));

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/config/service-addresses')),
  ...(await import('../../../src/flux/actions')),
  ...(await import('../../../src/flux/stores/signature-store')),
  ...(await import('../../../src/intl')),
  InlineStyleTransformer: {
    // Stays pending until a test calls the function stored under this HTML, so results can arrive
    // in any order.
    run: (html: string) => new Promise<string>(resolve => inlined.set(html, resolve)),
  },
  Platform: {
    dialogBridge: { showMessageBox: async () => ({ response: answers.shift() }) },
  },
}));
vi.mock(
  'quenby-component-kit',
  () => import('../../../src/components/composer-editor/html/markup'),
);

let page: PageInProcess;
let changes: typeof import('./signature-changes');
let store: typeof import('../../../src/flux/stores/signature-store').SignatureStore;

beforeAll(async () => {
  page = await PageInProcess.open({ windowType: 'thread-popout' });
  // Imported here and not at the top, since static imports would run before the page is open.
  ({ SignatureStore: store } = await import('../../../src/flux/stores/signature-store'));
  changes = await import('./signature-changes');
});
beforeEach(() => {
  const signature = (id: string) => ({ id, title: id, body: id, data: { name: 'Ann' } });
  page.config.set('signatures', { a: signature('a'), b: signature('b') });
});
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

const bodies = () => Object.values(store.getSignatures()).map(({ body }) => body);

it('keeps what was typed last, for the signature that it was typed for', async () => {
  const edits = [
    changes.changeHTML('a', 'one'),
    changes.changeHTML('a', 'two'),
    changes.changeHTML('b', 'other'),
  ];
  // Inlining ends in reverse order. `one` comes last but was replaced by `two`, so its result is
  // dropped; `b` has its own newest change and is not affected.
  for (const text of ['other', 'two', 'one']) inlined.get(text)!(`<${text}>`);
  await Promise.all(edits);
  expect(bodies()).toEqual(['<two>', '<other>']);

  // Still being inlined when the template takes over, so its result must not replace what the
  // template draws.
  const late = changes.changeHTML('a', 'late');
  // Stands for the second button, Continue. The question comes up because `<two>` is not the
  // output of a template.
  answers.push(1);
  await changes.changeData('a', 'templateName', 'SignatureA');
  inlined.get('late')!('late');
  await late;
  expect(bodies()[0]).toMatch(/^<table.*Ann/);
});

it('asks before a template replaces HTML that no template has made', async () => {
  answers.push(0);
  await changes.changeData('a', 'templateName', 'SignatureB');
  expect([answers, bodies()[0]]).toEqual([[], 'a']);

  answers.push(1);
  await changes.changeData('a', 'templateName', 'SignatureB');
  const written = bodies()[0];
  // Leaving the template keeps its body. As that still equals what `SignatureB` draws, choosing
  // `SignatureE` next needs no question.
  await changes.changeData('a', 'templateName', '');
  expect(bodies()[0]).toBe(written);
  // Nobody is asked: there would be no answer.
  await changes.changeData('a', 'templateName', 'SignatureE');
  // A template is set now, so a new name redraws the body.
  await changes.changeData('a', 'name', 'Ben');
  expect(bodies()[0]).toMatch(/^<table.*Ben.*dashed/);
});
