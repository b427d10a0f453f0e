import { hasNoRoom } from '../../engine/database/sqlite-file';
import type { MessageJSON, TaskJSON } from '../../engine/model-json';
import { ownTaskId } from '../mail/own-tasks';
import type { Service } from '../service';
import {
  keepCounts,
  MARKING_PACKAGES,
  soundValue,
  withClick,
  withOpening,
  type MarkedValue,
  type TrackingEvent,
} from './marked-value';
import type { ToldMetadata } from './told-metadata';

const BETWEEN_REPORTS = 3000;

/** Counts who opens marked messages and follows their links, and writes it on the messages. */
export class Tracking {
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly service: Service) {}

  start(): void {
    this.timer = setInterval(() => this.report(), BETWEEN_REPORTS);
  }

  end(): void {
    clearInterval(this.timer);
  }

  /** Before the message leaves: its first reader may be quick. */
  register(task: TaskJSON): void {
    if (task.__cls !== 'SendDraftTask') return;
    const draft = task['draft'] as MessageJSON;
    const { to = [], cc = [], bcc = [], metadata = [], hMsgId } = draft;
    const { database } = this.service.engines.of(task.aid);
    const [row] = database.messagesNamed<MessageJSON>(hMsgId);
    for (const { pluginId, v, value } of metadata) {
      if (!MARKING_PACKAGES.includes(pluginId) || !value) continue;
      this.tell({
        owner: '',
        accountId: task.aid,
        objectId: row?.id ?? `draft-${hMsgId}`,
        pluginId,
        objectType: 'message',
        version: v,
        value,
        headerMessageId: hMsgId,
        recipients: [...to, ...cc, ...bcc].map(({ email }) => email.toLowerCase()),
      });
    }
  }

  /** Takes in what somebody says of a message. */
  tell(told: Omit<ToldMetadata, 'changeNumber'>): void {
    const sound = soundValue(told.value);
    const token = sound?.tracking_token;
    const before = token === undefined ? undefined : this.service.told.withToken(token);
    // A token that stands on another message was copied there.
    if (before && (before.owner !== told.owner || before.accountId !== told.accountId)) return;
    this.service.told.save({ ...told, value: keepCounts(sound, before?.value) });
  }

  noteOpening(token: string, recipient: string | undefined): void {
    this.count(token, recipient, withOpening);
  }

  /** Where the link leads; undefined when there is none. */
  follow(
    token: string,
    index: number,
    recipient: string | undefined,
    isCounted: boolean,
  ): string | undefined {
    const url = this.service.told.withToken(token)?.value?.links?.[index]?.url;
    if (url === undefined || !/^https?:\/\//i.test(url) || !URL.canParse(url)) return undefined;
    if (isCounted) {
      this.count(token, recipient, (value, event) => withClick(value, index, event));
    }
    return url;
  }

  private count(
    token: string,
    recipient: string | undefined,
    change: (value: MarkedValue, event: TrackingEvent) => MarkedValue,
  ): void {
    const told = this.service.told.withToken(token);
    if (!told?.value) return;
    // Anybody can write anything into an address.
    const isTheirs = recipient !== undefined && told.recipients.includes(recipient.toLowerCase());
    const event = { ...(isTheirs && { recipient }), timestamp: Math.floor(Date.now() / 1000) };
    const value = change(told.value, event);
    try {
      this.service.told.save({ ...told, value }, { isOwed: told.owner === '' });
    } catch (error) {
      // While our disk is full readers still have to get where the link leads.
      if (!hasNoRoom(error)) throw error;
    }
  }

  /** Writes on our own copies what has been counted, as soon as they are there. */
  private report(): void {
    for (const told of this.service.told.owed()) {
      // Links in sent mail go on working; there is no message left to write on.
      if (!this.service.mailboxes.get(told.accountId)) {
        this.service.told.notePaid(told);
        continue;
      }
      const engine = this.service.engines.of(told.accountId);
      const message = engine.database
        .messagesNamed<MessageJSON>(told.headerMessageId ?? '')
        .find(({ draft }) => !draft);
      if (!message) continue;
      const stored = message.metadata.find(({ pluginId }) => pluginId === told.pluginId)?.value;
      engine.accept({
        type: 'queue-task',
        task: {
          id: ownTaskId(`count-${told.changeNumber}`),
          aid: told.accountId,
          status: 'local',
          modelId: message.id,
          modelClassName: 'message',
          modelHeaderMessageId: message.hMsgId,
          pluginId: told.pluginId,
          value: { ...stored, ...told.value },
          __cls: 'SyncbackMetadataTask',
        } as TaskJSON,
      });
      this.service.told.notePaid(told);
    }
  }
}
