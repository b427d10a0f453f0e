import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { request as requestPlain } from 'node:http';
import { request } from 'node:https';
import { isIP } from 'node:net';
import { join } from 'node:path';
import {
  generateRequestDetails,
  generateVAPIDKeys,
  type PushSubscription,
  type VapidKeys,
} from 'web-push';
import { namePartsOf } from '../../app/src/flux/models/contact-name';
import { isFromForm, isFromUser } from '../../engine/message/sender';
import type { MessageJSON, PrintedMessageKeys, ThreadJSON } from '../../engine/model-json';
import type { MailboxEngine } from '../mail/mailbox-engine';
import type { EngineLine } from '../mail/published-lines';
import type { Service } from '../service';
import type { ServiceSettings } from '../settings';
import { isPublicAddress, publicLookup } from './public-address';

/** Older mail was only found late, and is no news. */
const SECONDS_NEW = 1800;
/** Mail rules and other programs may take it away at once. */
const UNTIL_SORTED = 400;
/** The rules begin once the text is here. */
const LONGEST_WAIT_FOR_TEXT = 3000;
const LONGEST_TEXT = 300;
const PATIENCE = 20_000;

/** Tells browsers of new mail, by way of their makers' servers. */
export class PushMessages {
  private known: VapidKeys | undefined;
  /** New mail whose text is not here yet, by id, with what is to happen then. */
  private readonly awaited = new Map<string, () => void>();

  constructor(private readonly service: Service) {}

  /** By which those servers recognise us. Browsers remember them too, so they stay. */
  get keys(): VapidKeys {
    if (this.known) return this.known;
    const file = join(this.service.folder.path, 'push-keys.json');
    if (!existsSync(file)) {
      writeFileSync(file, JSON.stringify(generateVAPIDKeys()), { mode: 0o600 });
    }
    this.known = JSON.parse(readFileSync(file, 'utf8')) as VapidKeys;
    return this.known;
  }

  watch(engine: MailboxEngine): void {
    engine.listen({ onChange: line => this.hear(engine, line) });
  }

  private hear(engine: MailboxEngine, { type, modelClass, modelJSONs }: EngineLine): void {
    if (type !== 'persist' || modelClass !== 'Message') return;
    const own = this.service.mailboxes.get(engine.mailboxId)?.emailAddress ?? '';
    const messages = modelJSONs as readonly (MessageJSON & PrintedMessageKeys)[];
    const fresh = messages.filter(
      message =>
        message.headersSyncComplete &&
        message.unread &&
        !message.draft &&
        message.date > Date.now() / 1000 - SECONDS_NEW &&
        (!isFromUser([own], message) || isFromForm([own], message)),
    );
    for (const { id } of fresh) this.awaitText(id, () => this.announce(engine, id));
    for (const { id, fullSyncComplete } of messages) if (fullSyncComplete) this.awaited.get(id)?.();
  }

  private awaitText(messageId: string, announce: () => void): void {
    const goOn = () => {
      clearTimeout(timer);
      this.awaited.delete(messageId);
      setTimeout(announce, UNTIL_SORTED);
    };
    const timer = setTimeout(goOn, LONGEST_WAIT_FOR_TEXT);
    this.awaited.set(messageId, goOn);
  }

  private announce(engine: MailboxEngine, messageId: string): void {
    if (this.service.isEnding) return;
    const message = engine.database.object<MessageJSON>('Message', messageId);
    const thread = message && engine.database.object<ThreadJSON>('Thread', message.threadId);
    if (!message?.unread || !thread?.folders.some(({ role }) => role === 'inbox')) return;
    const [sender] = message.from;
    const payload = {
      title: (sender ? namePartsOf(sender).join(' ') : '').slice(0, LONGEST_TEXT),
      body: message.subject.slice(0, LONGEST_TEXT),
      tag: `thread-${thread.id}`,
      threadId: thread.id,
      accountId: engine.mailboxId,
      sentAt: Math.floor(Date.now() / 1000),
    };
    for (const subscription of this.service.pushSubscriptions.forMailbox(engine.mailboxId)) {
      const mustShow = endsWithSilence(subscription.endpoint);
      this.send(subscription, JSON.stringify({ ...payload, mustShow })).then(
        status => {
          // The browser has given up this address.
          if (status !== 404 && status !== 410) return;
          this.service.pushSubscriptions.remove(subscription.personId, subscription.endpoint);
        },
        // The next mail tries again; this one is there when the person looks.
        () => undefined,
      );
    }
  }

  private async send(subscription: PushSubscription, payload: string): Promise<number> {
    const { settings } = this.service;
    const details = generateRequestDetails(subscription, payload, {
      TTL: SECONDS_NEW,
      vapidDetails: { subject: contactOf(settings), ...this.keys },
    });
    const { protocol } = new URL(details.endpoint);
    return new Promise((resolve, reject) => {
      const sending = (protocol === 'https:' ? request : requestPlain)(details.endpoint, {
        method: details.method,
        headers: details.headers,
        timeout: PATIENCE,
        ...(!settings.allowsLocalPush && { lookup: publicLookup as never }),
      });
      sending.on('response', response => {
        response.resume();
        resolve(response.statusCode ?? 0);
      });
      sending.on('timeout', () => sending.destroy(new Error('The push service does not answer')));
      sending.on('error', reject);
      sending.end(details.body);
    });
  }
}

/** A client chooses this address, and must not make us speak with our neighbours. */
export function isPushAddress(address: string, { allowsLocalPush }: ServiceSettings): boolean {
  if (!URL.canParse(address)) return false;
  if (allowsLocalPush) return true;
  const { protocol, hostname } = new URL(address);
  const host = hostname.replace(/^\[|\]$/g, '');
  return protocol === 'https:' && (isIP(host) === 0 || isPublicAddress(host));
}

/** Safari ends the subscription of a site that has left three messages without a notification. */
export function endsWithSilence(endpoint: string): boolean {
  return new URL(endpoint).hostname.endsWith('.push.apple.com');
}

/** Whom a push service asks when something is wrong with our messages. It wants a public address. */
function contactOf({ site }: ServiceSettings): string {
  return site.startsWith('https:') ? site : 'mailto:postmaster@localhost.localdomain';
}
