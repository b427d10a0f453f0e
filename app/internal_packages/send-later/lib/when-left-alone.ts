import type { DraftStore } from 'quenby-exports';

type Session = Pick<
  Awaited<ReturnType<typeof DraftStore.sessionForClientId>>,
  'changes' | 'listen'
>;

const PAUSE_MS = 5000;

/**
 * Resolves at once, or in the next pause of a person who is just writing: half a sentence would leave, and the
 * keys after it would be shortcuts that archive the conversation.
 */
export function whenLeftAlone(session: Session): Promise<void> {
  const { changes } = session;
  if (!changes.isDirty() && !changes.isSaving()) return Promise.resolve();
  return new Promise(resolve => {
    const end = () => {
      stop();
      resolve();
    };
    let timer = setTimeout(end, PAUSE_MS);
    const stop = session.listen(() => {
      clearTimeout(timer);
      timer = setTimeout(end, PAUSE_MS);
    });
  });
}
