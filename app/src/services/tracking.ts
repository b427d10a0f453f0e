import type { Message } from '../flux/models/message';

/** A body in which each recipient's address can be put in later, by whoever sends it. */
export interface TrackedCopy {
  readonly tracked: {
    readonly template: string;
    readonly placeholder: string;
    readonly bodySha256: string;
  };
  /** What the plug-ins then keep on the draft, by plug-in id. */
  readonly metadata: Readonly<Record<string, object>>;
}

/** Whether the sender will hear when the draft is read. Nobody can ask for that yet. */
export function draftHasTracking(_draft: Message | null | undefined): boolean {
  return false;
}

/** None for a draft without tracking, or when the copy gets too large. */
export async function renderTrackedCopy(_draft: Message): Promise<TrackedCopy | null> {
  return null;
}
