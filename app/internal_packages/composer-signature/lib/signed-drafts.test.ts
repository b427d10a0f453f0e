/*
 * Begins drafts through the real actions in a test bed and checks the body that each hands to its
 * SyncbackDraftTask. One address has a default signature and the account 'work' has none, so
 * signed and unsigned drafts can be compared. The setup has to register the extension before any
 * draft is begun, and the steps of the test build on one another.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../../testing/draft-bed';
import { eventually } from '../../../../testing/page-in-process';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/extensions/composer-extension')),
  ...(await import('../../../src/flux/stores/signature-store')),
  ...(await import('../../../src/regexp-utils')),
}));

const SIGNATURE = '<signature id="a"><p>Ann</p></signature>';

let bed: DraftBed;

beforeAll(async () => {
  bed = await DraftBed.open({
    settings: {
      signatures: { a: { id: 'a', title: 'A', body: '<p>Ann</p>' } },
      defaultSignatures: { 'ann@example.org': 'a' },
    },
  });
  const { SignatureComposerExtension } = await import('./signature-composer-extension');
  bed.modules.ExtensionRegistry.Composer.register(SignatureComposerExtension);
  bed.received();
  // A message in the other account. A reply to it is expected to go out unsigned, as the settings
  // name a signature for Ann's address alone.
  bed.received({ id: 'w', threadId: 'w', accountId: 'work', headerMessageId: 'w@work.example' });
});
afterAll(() => bed.close());

/**
 * Empties the list of tasks first, so that the one task waited for belongs to this draft. Its body
 * is what the extension has made of the new draft.
 */
async function begun(begin: () => void): Promise<string> {
  bed.tasks.length = 0;
  begin();
  await eventually(() => expect(bed.tasksOf('SyncbackDraftTask')).toHaveLength(1));
  return bed.tasksOf<any>('SyncbackDraftTask')[0].draft.body;
}

it('signs new mail, replies and forwards above the quote, as each address does', async () => {
  const { composeNewBlankDraft, composeReply, composeForward } = bed.modules.Actions;
  const reply =
    (threadId: string, type: 'reply' | 'reply-all' = 'reply') =>
    () =>
      composeReply({ threadId, type, behavior: 'prefer-existing' });
  const attribution = '<div class="gmail_quote_attribution">';

  expect(await begun(() => composeNewBlankDraft())).toBe(`<br/><br/>${SIGNATURE}`);
  expect(await begun(reply('t'))).toContain(`<br/><br/>${SIGNATURE}${attribution}`);
  // Taken up again.
  expect((await begun(reply('t', 'reply-all'))).split('<signature')).toHaveLength(2);
  expect(await begun(() => composeForward({ threadId: 't' }))).toContain(
    `<br/><br/>${SIGNATURE}<div class="gmail_quote">`,
  );
  // The two breaks are followed directly by the attribution, which leaves no room for a signature
  // between them.
  expect(await begun(reply('w'))).toContain(`<br/><br/>${attribution}`);

  // Stays set from here on, so the checks on HTML drafts have to come before it.
  AppEnv.config.set('core.composing.html', false);
  expect(await begun(() => composeNewBlankDraft())).not.toMatch(/Ann|signature/);
  // The count covers the whole test, in which two blank drafts were begun: one as HTML and one as
  // plain text.
  await eventually(() => expect(AppEnv.newWindow).toHaveBeenCalledTimes(2));
});
