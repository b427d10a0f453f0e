import { beforeEach, expect, it, vi } from 'vitest';
import type { Session } from './draft-props';
import { isValidForSending } from './send-validation';

const { state } = vi.hoisted(() => ({
  state: { isSending: false, answers: [] as number[], asked: [] as string[] },
}));

vi.mock('quenby-exports', () => ({
  localized: (text: string) => text,
  DraftStore: { isSendingDraft: () => state.isSending },
  Platform: {
    dialogBridge: {
      showMessageBox: async ({ detail }: { detail: string }) => {
        state.asked.push(detail);
        return { response: state.answers.shift() };
      },
    },
  },
}));

const silence = vi.fn();

beforeEach(() => {
  Object.assign(state, { isSending: false, answers: [], asked: [] });
  silence.mockClear();
});

/** "!" marks an error. */
const sessionWith = (recipients: string[], others: string[]) => {
  const errors = (texts: string[]) => texts.filter(text => text.endsWith('!'));
  const warnings = (texts: string[]) => texts.filter(text => !text.endsWith('!'));
  return {
    headerMessageId: 'd',
    validateDraftRecipients: () => ({
      recipientErrors: errors(recipients),
      recipientWarnings: warnings(recipients),
    }),
    validateDraftForSending: () => ({ miscErrors: errors(others), miscWarnings: warnings(others) }),
    addRecipientsToWarningBlacklist: silence,
  } as unknown as Session;
};

it.each([
  [[], [], [], [], true],
  [['nobody!'], ['no sender!'], [0], ['nobody!'], false],
  [['Who is Bob'], ['sender!'], [0], ['sender!'], false], // not asked about anything else first
  [['Who is Bob'], ['subject.', 'file.'], [0, 0], ['Who is Bob', 'subject. file.'], true],
  [[], ['没有主题。', '没有附件。'], [0], ['没有主题。没有附件。'], true],
  [['Who is Bob'], ['subject'], [2], ['Who is Bob'], false],
  [[], ['subject'], [1], ['subject'], false],
])('with %j and %j, answered by %j', async (recipients, others, answers, asked, isValid) => {
  state.answers = [...answers];
  expect(await isValidForSending(sessionWith(recipients, others))).toBe(isValid);
  expect(state.asked).toEqual(asked);
  expect(silence).not.toHaveBeenCalled();
});

it('asks no more about people for whom that is wanted', async () => {
  state.answers = [1];
  expect(await isValidForSending(sessionWith(['Who is Bob'], []))).toBe(true);
  expect(silence).toHaveBeenCalledOnce();
});

it('lets nobody send what is on its way', async () => {
  state.isSending = true;
  expect(await isValidForSending(sessionWith(['nobody!'], []))).toBe(false);
  expect(state.asked).toEqual([]);
});
