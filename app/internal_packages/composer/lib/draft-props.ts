import type { DraftEditingSession } from 'quenby-exports';

export type Session = DraftEditingSession;

/** The draft as its session has it now, with its text as the editor needs it. */
export type Draft = NonNullable<ReturnType<Session['draft']>>;

export interface DraftProps {
  readonly draft: Draft;
  readonly session: Session;
}

/** Whether the draft can be sent now. Asks the person where it seems wrong. */
export type IsValidDraft = (options?: ForcedWarnings) => Promise<boolean>;

/** Warnings that the person has already waved away. */
export interface ForcedWarnings {
  readonly forceRecipientWarnings?: boolean;
  readonly forceMiscWarnings?: boolean;
}
