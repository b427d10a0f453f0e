import { LINK_ADDRESSES, LINK_PROTOCOL, PASS_HEADER } from '../messages/addresses';
import { textOfValue, valueOfText, type Base64 } from '../messages/copies';
import { Inbox, Outbox, confirmedNumber } from '../messages/ordered-line';
import { pagePass } from './pass';

type Listener = (...args: unknown[]) => void;

interface PendingRequest {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** The page's end of the talk with the main process. */
export class MainProcess {
  private readonly outbox = new Outbox(Infinity);
  private readonly inbox = new Inbox();
  private readonly listeners = new Map<string, readonly Listener[]>();
  private readonly requests = new Map<number, PendingRequest>();
  private lastRequestId = 0;

  /** The facts of this page load. Everything below relies on this having been asked first. */
  boot(): unknown {
    return JSON.parse(ask(LINK_ADDRESSES.boot, ''));
  }

  connect() {
    const address = `ws://${location.host}${LINK_ADDRESSES.talk}`;
    const socket = new WebSocket(address, [LINK_PROTOCOL, pagePass]);
    socket.onopen = () => this.outbox.connect(frame => socket.send(frame));
    socket.onmessage = event => this.receive(event.data, socket);
    socket.onclose = () => {
      this.outbox.disconnect();
      // Nothing is lost: what was not confirmed is sent again.
      setTimeout(() => this.connect(), RECONNECT_DELAY);
    };
  }

  send(channel: string, args: readonly unknown[]) {
    this.say(['send', channel, args]);
  }

  invoke(channel: string, args: readonly unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastRequestId;
      this.say(['ask', id, channel, args]);
      this.requests.set(id, { resolve, reject });
    });
  }

  /** Takes along what was sent before it and may still be under way, so that it overtakes nothing. */
  sendSync(channel: string, args: readonly unknown[]): unknown {
    const call = textOfValue([channel, args], base64);
    const body = [...this.outbox.unconfirmedFrames(), call].join('\n\n');
    const [form, result] = valueOfText(ask(LINK_ADDRESSES.call, body), base64);
    this.outbox.confirmAll();
    if (form === 'failure') throw errorWithFields(result);
    return result;
  }

  on(channel: string, listener: Listener): () => void {
    this.listeners.set(channel, [...(this.listeners.get(channel) ?? []), listener]);
    return () => {
      const others = (this.listeners.get(channel) ?? []).filter(other => other !== listener);
      this.listeners.set(channel, others);
    };
  }

  /** At once: a page that starts is busy for long, and much is done for it meanwhile. */
  private say(message: readonly unknown[]) {
    this.outbox.add(textOfValue(message, base64));
    this.outbox.flush();
  }

  private receive(text: string, socket: WebSocket) {
    const confirmed = confirmedNumber(text);
    if (confirmed !== undefined) {
      this.outbox.confirm(confirmed);
      return;
    }
    for (const message of this.inbox.open(text)) this.handle(message);
    socket.send(this.inbox.confirmation);
  }

  private handle(message: string) {
    const [form, key, content] = valueOfText(message, base64);
    if (form === 'send') {
      for (const listener of this.listeners.get(key) ?? []) callSafely(listener, content);
      return;
    }
    const request = this.requests.get(key);
    this.requests.delete(key);
    if (form === 'answer') request?.resolve(content);
    else request?.reject(errorWithFields(content));
  }
}

const RECONNECT_DELAY = 200;

function ask(address: string, body: string): string {
  const request = new XMLHttpRequest();
  request.open('POST', address, false);
  request.setRequestHeader(PASS_HEADER, pagePass);
  request.send(body);
  if (request.status !== 200) {
    throw new Error(`The main process refused ${address} (${request.status})`);
  }
  return request.responseText;
}

/** One listener's fault is reported like any other, and keeps nothing from the next one. */
function callSafely(listener: Listener, args: unknown[]) {
  try {
    listener(...args);
  } catch (error) {
    reportError(error);
  }
}

function errorWithFields(fields: { message?: string }): Error {
  return Object.assign(new Error(fields.message), fields);
}

/** Chromium has had these since version 140; the type library does not know them yet. */
const base64: Base64 = {
  encode: bytes => (bytes as any).toBase64(),
  decode: text => (Uint8Array as any).fromBase64(text),
};
