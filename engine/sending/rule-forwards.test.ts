import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { EngineBed, letter } from '../../testing/engine-bed';
import { serverForwardKeyword } from '../../app/src/utils/rule-keywords';
import type { MessageJSON, ThreadJSON } from '../model-json';

const bed = new EngineBed();

it('forwards a message once for a rule, whoever has done so and however often it is asked', async () => {
  for (const subject of ['Offer', 'Report']) bed.server.deliver('ann@example.org', letter(subject));
  await bed.otherProgram(async program => {
    await program.mailboxOpen('INBOX');
    await program.messageFlagsAdd({ subject: 'Offer' }, [serverForwardKeyword('Ben@example.org')]);
  });
  const engine = await bed.start();
  const forward = async (original: string) => {
    const { hMsgId: fwdMsgId, threadId } = await engine.waitForObject<MessageJSON>(
      'Message',
      ({ subject }) => subject === original,
    );
    const rule = { pluginId: 'mail-rules', v: 1, value: { forwards: true } };
    const draft = clientDraft('annexampleorg', { subject: `Fwd: ${original}` });
    await engine.perform('SendDraftTask', {
      draft: { ...draft, fwdMsgId, threadId, metadata: [rule] },
    });
  };
  for (const subject of ['Offer', 'Report', 'Report']) await forward(subject);
  expect(bed.server.received.map(({ message }) => /Subject: .*/.exec(`${message}`)![0])).toEqual([
    'Subject: Fwd: Report',
  ]);
  // The list goes on to show what was received.
  const threads = bed.stored<ThreadJSON>('Thread');
  expect(threads.find(({ subject }) => subject === 'Report')!.snippet).not.toBe('Shall we meet?');
});
