import { randomUUID } from 'node:crypto';
import { SHARED_PACKAGES, type SharedValue } from '../../engine/metadata/stored-metadata';
import type { TaskJSON, ThreadJSON } from '../../engine/model-json';
import { ownTaskId } from '../mail/own-tasks';
import type { Service } from '../service';
import type { Scope } from './scope';

/** A conversation on which a package keeps something that all devices share. */
const SHARED_VALUE = new RegExp(`"pluginId":"(${SHARED_PACKAGES.join('|')})"`);

export function hasSharedValue(line: string): boolean {
  return SHARED_VALUE.test(line);
}

/**
 * Until when conversations sleep, and of what people are to be reminded. Each device tells of what was decided
 * there, and hears of the rest; the latest decision stands.
 */
export class SharedValues {
  constructor(private readonly service: Service) {}

  /** From an engine elsewhere. Ours hears of it as a task. */
  tell(scope: Scope, value: SharedValue): void {
    if (!this.save(scope, value) || scope.owner !== '') return;
    const { owner, ...decision } = value;
    this.service.engines.of(scope.accountId).accept({
      type: 'queue-task',
      task: {
        id: ownTaskId(`decided-${randomUUID()}`),
        aid: scope.accountId,
        status: 'local',
        modelId: '',
        modelClassName: 'thread',
        modelHeaderMessageId: owner,
        ...decision,
        __cls: 'SyncbackMetadataTask',
      } as TaskJSON,
    });
  }

  /** Our engine has changed conversations of a mailbox. */
  noteThreads(accountId: string, threads: readonly ThreadJSON[]): void {
    for (const { owner, pluginId, value, decidedAt } of threads.flatMap(each => each.metadata)) {
      if (!owner || !decidedAt) continue;
      this.save({ owner: '', accountId }, { owner, pluginId, value, decidedAt });
    }
  }

  /** Whether nobody has decided otherwise since. */
  stands(scope: Scope, { owner, pluginId, decidedAt }: Omit<SharedValue, 'value'>): boolean {
    return (this.service.told.version(scope, owner, pluginId) ?? 0) <= decidedAt;
  }

  /** False when it is no news. */
  private save(scope: Scope, { owner, pluginId, value, decidedAt }: SharedValue): boolean {
    const { told } = this.service;
    if ((told.version(scope, owner, pluginId) ?? 0) >= decidedAt) return false;
    const about = { objectId: owner, objectType: 'thread', headerMessageId: null, recipients: [] };
    told.save({ ...scope, ...about, pluginId, version: decidedAt, value });
    return true;
  }
}
