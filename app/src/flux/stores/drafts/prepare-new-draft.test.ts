import { expect, it, vi } from 'vitest';
import * as ExtensionRegistry from '../../../registries/extension-registry';
import { Message } from '../../models/message';
import { prepareNewDraft } from './prepare-new-draft';

it('lets packages add to a draft, whichever of them fails', () => {
  const reportError = vi.fn();
  vi.stubGlobal('AppEnv', { reportError });
  const sign = (name: string) => ({
    name,
    prepareNewDraft: ({ draft }: { draft: Message }) => void (draft.body += name),
  });
  const broken = {
    name: 'broken',
    prepareNewDraft() {
      throw new Error('There is no such thing');
    },
  };
  for (const extension of [sign('a'), broken, sign('b')]) {
    ExtensionRegistry.Composer.register(extension);
  }
  const draft = new Message({ body: '' });
  prepareNewDraft(draft);
  expect(draft.body).toBe('ab');
  expect(reportError.mock.lastCall).toMatchObject([{ message: expect.stringContaining('broken') }]);
  vi.unstubAllGlobals();
});
