import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { Session } from '../people/sessions';
import type { Service } from '../service';

/** A request with the answer that it waits for. */
export interface Exchange {
  readonly service: Service;
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  readonly query: URLSearchParams;
  /** The named parts of the path, decoded. */
  readonly parts: Readonly<Record<string, string>>;
}

export interface PersonExchange extends Exchange {
  readonly session: Session;
}

export interface MailboxExchange extends PersonExchange {
  readonly mailbox: Mailbox;
}

/** Sent as JSON. Without one the response has been written already, or soon will be. */
export type Answer = object | void;

export type Handler<Kind extends Exchange> = (exchange: Kind) => Answer | Promise<Answer>;
