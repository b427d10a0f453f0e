import type { Thread } from '../flux/models/thread';

/** Marks rows of the thread list. An extension overrides the hooks that it needs. */
export class ThreadListExtension {
  /** Added to the row's own class names. */
  static cssClassNamesForThreadListItem(_thread: Thread): string | undefined {
    return undefined;
  }

  /** In place of the icon's own class names. */
  static cssClassNamesForThreadListIcon(_thread: Thread): string | undefined {
    return undefined;
  }
}
