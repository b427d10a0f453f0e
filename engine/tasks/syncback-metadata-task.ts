import type { Engine } from '../engine';
import type { LocalMail } from '../local-mail';
import type { MetadataOwner } from '../metadata/stored-metadata';
import { takeDecision } from '../metadata/take-decision';
import { ownerOfThread } from '../metadata/thread-owner';
import type { MetadataJSON, TaskJSON } from '../model-json';
import { announceSending, isNewsForOthers } from '../sending/announced-sending';
import type { TaskWork } from './task-work';

interface SyncbackMetadataTask extends TaskJSON {
  readonly modelId: string;
  /** In lower case. */
  readonly modelClassName: string;
  readonly modelHeaderMessageId: string | null;
  readonly pluginId: string;
  readonly value: MetadataJSON['value'];
  /** By the hosted service alone: what was decided on another device, of the conversation with that message. */
  readonly decidedAt?: number;
  /** Which version of the value this is about; a later one of another device stays. */
  readonly ends?: number;
}

interface Notes {
  readonly owner: MetadataOwner;
  readonly version: number;
}

/** Sets what a package keeps on a message or conversation. */
export const syncbackMetadataTask: TaskWork<SyncbackMetadataTask, Notes | null> = {
  lane: 'metadata',

  prepare(task, engine) {
    if (task.decidedAt) return null;
    const owner = ownerOf(task, engine);
    if (!owner) return null;
    const { metadata, store } = engine;
    const shown =
      owner.class === 'Message'
        ? metadata.ofMessage(owner.owner)
        : store.metadataOfThread(task.modelId);
    const before = shown.find(({ pluginId }) => pluginId === task.pluginId);
    const isOfOther = before?.value?.['setBy'] !== undefined;
    if (isOfOther && task.ends !== undefined && task.ends < before!.v) return null;
    // Noted here and not counted later: repeated after a crash it must not become a new value.
    return { owner, version: (before?.v ?? 0) + 1 };
  },

  changeLocally(change, task, notes, engine) {
    const { decidedAt, modelHeaderMessageId, pluginId, value } = task;
    if (decidedAt && modelHeaderMessageId) {
      takeDecision(change, { owner: modelHeaderMessageId, pluginId, value, decidedAt });
    }
    if (!notes) return;
    const { owner } = notes;
    const before = owner.class === 'Message' ? engine.metadata.ofMessage(owner.owner) : [];
    store(task, notes, engine);
    if (owner.class === 'Message') {
      const message = change.message(owner.owner);
      if (!message) return;
      const metadata = engine.metadata.ofMessage(message.id);
      change.saveMessage({ ...message, metadata });
      if (isNewsForOthers(before, metadata)) announceSending(change, engine, message.id);
    } else {
      const threadId = change.threadKnowing(owner.owner);
      if (threadId !== undefined) change.printThread(threadId);
    }
  },

  beforeReset: store,
};

function store(
  { pluginId, value }: SyncbackMetadataTask,
  notes: Notes | null,
  { metadata }: LocalMail,
): void {
  if (notes) metadata.save(notes.owner, { pluginId, v: notes.version, value });
}

function ownerOf(task: SyncbackMetadataTask, { store }: Engine): MetadataOwner | null {
  const { modelClassName, modelId, modelHeaderMessageId, pluginId } = task;
  if (modelClassName === 'message') {
    const isKnown = store.message(modelId) !== undefined || !modelHeaderMessageId;
    const named = isKnown ? undefined : store.messagesNamed(modelHeaderMessageId)[0];
    return { class: 'Message', owner: named?.id ?? modelId };
  }
  const owner = modelClassName === 'thread' ? ownerOfThread(store, modelId, pluginId) : undefined;
  return owner === undefined ? null : { class: 'Thread', owner };
}
