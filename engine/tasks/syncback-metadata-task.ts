import type { Engine } from '../engine';
import type { MetadataOwner } from '../metadata/stored-metadata';
import type { MessageJSON, MetadataJSON, TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';

interface SyncbackMetadataTask extends TaskJSON {
  readonly modelId: string;
  /** In lower case. */
  readonly modelClassName: string;
  readonly modelHeaderMessageId: string | null;
  readonly pluginId: string;
  readonly value: MetadataJSON['value'];
}

interface Notes {
  readonly owner: MetadataOwner;
  readonly version: number;
}

/** Sets what a package keeps on a message or conversation. */
export const syncbackMetadataTask: TaskWork<SyncbackMetadataTask, Notes | null> = {
  lane: 'metadata',

  prepare(task, engine) {
    const owner = ownerOf(task, engine);
    // Noted here and not counted later: repeated after a crash it must not become a new value.
    return owner && { owner, version: engine.metadata.versionOf(owner, task.pluginId) + 1 };
  },

  changeLocally(change, { pluginId, value }, notes, { metadata }) {
    if (!notes) return;
    const { owner, version } = notes;
    metadata.save(owner, { pluginId, v: version, value });
    if (owner.class === 'Message') {
      const message = change.message(owner.owner);
      if (message) change.saveMessage({ ...message, metadata: metadata.ofMessage(message.id) });
    } else {
      const threadId = change.threadKnowing(owner.owner);
      if (threadId !== undefined) change.printThread(threadId);
    }
  },
};

function ownerOf(task: SyncbackMetadataTask, { store }: Engine): MetadataOwner | null {
  const { modelClassName, modelId, modelHeaderMessageId } = task;
  if (modelClassName === 'message') {
    const isKnown = store.message(modelId) !== undefined || !modelHeaderMessageId;
    const named = isKnown ? undefined : store.messagesNamed(modelHeaderMessageId)[0];
    return { class: 'Message', owner: named?.id ?? modelId };
  }
  const messages = modelClassName === 'thread' ? store.messagesOfThread(modelId) : [];
  const known = ({ hMsgId }: MessageJSON) => store.threadKnowing(hMsgId) === modelId;
  const message = messages.find(known);
  return message ? { class: 'Thread', owner: message.hMsgId } : null;
}
