// @vitest-environment jsdom
import type { ComponentProps } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { SignatureComposerDropdown } from './signature-composer-dropdown';

// The button draws nothing, and its menu is not opened: the test only looks at what is written to
// the draft.
vi.mock('quenby-component-kit', async () => ({
  ButtonDropdown: () => null,
  ComposerSupport: await import('../../../src/utils/right-to-left'),
  RetinaImg: Object.assign(() => null, { Mode: {} }),
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/regexp-utils')),
  SignatureStore: {
    // The first letter of the address is the id, so `ann@` and `alias@` share signature `a`,
    // `ben@` has `b`, and `none@` has none.
    signatureForEmail: (email: string) =>
      email === 'none@example.org' ? undefined : { id: email[0], body: email },
  },
}));
afterEach(removeRendered);

type Props = ComponentProps<typeof SignatureComposerDropdown>;

/**
 * Signing waits for an animation frame, so an earlier look would find the old body.
 */
const nextFrame = () => new Promise(requestAnimationFrame);

it.each([false, true])('signs as the new sender does (plain text: %s)', async plaintext => {
  // Signed with `a` already; the words inside show whether the signature has been replaced.
  const draft = { plaintext, body: 'Hi<signature id="a">by hand</signature>' };
  const session = {
    draft: () => draft,
    changes: { add: vi.fn(more => Object.assign(draft, more)) },
  };
  const dropdown = (draftFromEmail: string) => (
    <SignatureComposerDropdown {...({ draft, session, draftFromEmail } as unknown as Props)} />
  );
  const { draw } = render(dropdown('ann@example.org'));
  await nextFrame();
  // The sender at mounting is only remembered, not signed for.
  expect(session.changes.add).not.toHaveBeenCalled();

  draw(dropdown('alias@example.org'));
  await nextFrame();
  // The body already carries `a`, so the text written by hand survives the move to the alias.
  expect(session.changes.add).not.toHaveBeenCalled();

  const bodies = [];
  for (const sender of ['ben@example.org', 'none@example.org']) {
    draw(dropdown(sender));
    await nextFrame();
    bodies.push(draft.body);
  }
  // Plain text stays untouched both times. Otherwise `b` takes the place of `a`, and a sender
  // without a signature leaves only `Hi`.
  expect(bodies).toEqual(
    plaintext
      ? Array(2).fill('Hi<signature id="a">by hand</signature>')
      : ['Hi<signature id="b">ben@example.org</signature>', 'Hi'],
  );
});
