import type { EventEmitter } from 'node:events';
import { connect, type Socket } from 'node:net';
import * as library from '@homebridge/dbus-native';

const dbus = library as unknown as DbusLibrary;

/** One call to an object on the bus. `body` is laid out as `signature` says. */
export interface BusCall {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  readonly signature?: string;
  readonly body?: readonly unknown[];
}

export interface BusSignal {
  readonly sender?: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  readonly body: readonly unknown[];
}

/** A value with its own type, as the bus wants it where a signature says "v". */
export type Variant = readonly [signature: string, value: unknown];

/** What other programs may ask of an object of ours, below the name of an interface. */
export interface BusInterface {
  /** As they are now. */
  properties?(): Readonly<Record<string, Variant>>;
  readonly methods?: Readonly<Record<string, BusMethod>>;
}

export interface BusMethod {
  /** The types of what it gives back; without them it gives nothing. */
  readonly answer?: string;
  run(...args: any[]): readonly unknown[] | void;
}

export type BusObject = Readonly<Record<string, BusInterface>>;

const BUS = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
} as const;

const PROPERTIES = 'org.freedesktop.DBus.Properties';
const NO_REPLY_EXPECTED = 1;
const UNKNOWN_METHOD = 'org.freedesktop.DBus.Error.UnknownMethod';
const UNKNOWN_PROPERTY = 'org.freedesktop.DBus.Error.UnknownProperty';

/**
 * Our connection to the desktop's session bus: the secret service, the file manager and the
 * notifications are reached through it. The library speaks the protocol; this adds what it leaves
 * open, an end to every call when nobody answers or the bus goes away, and objects of our own that
 * can be asked anything.
 */
export class SessionBus {
  /** Resolves when the connection has gone. */
  readonly ended: Promise<void>;
  private readonly bus: LibraryBus;
  private readonly pending = new Set<(error: Error) => void>();
  private readonly objects = new Map<string, BusObject>();
  private closed: Error | null = null;

  private constructor(private readonly stream: Socket) {
    this.bus = dbus.createClient({ stream });
    const { connection } = this.bus;
    connection.on('error', (error: Error) => this.end(error));
    this.ended = new Promise(resolve => stream.on('close', () => resolve()));
    stream.on('close', () => this.end(new Error('The session bus closed the connection')));
    // The library would answer calls too, and breaks down when somebody asks for a property that an
    // object lacks.
    const [receive] = connection.listeners('message') as ((message: LibraryMessage) => void)[];
    connection.off('message', receive!);
    connection.on('message', message =>
      message.type === dbus.messageType.methodCall ? this.answer(message) : receive!(message),
    );
  }

  /** Rejects when there is no session bus. */
  static async connect(
    address: string | undefined = process.env.DBUS_SESSION_BUS_ADDRESS,
  ): Promise<SessionBus> {
    return new SessionBus(await openSocket(address || defaultAddress()));
  }

  get isClosed(): boolean {
    return this.closed !== null;
  }

  /** Resolves with the values of the answer. Without a limit it waits as long as the bus lives. */
  call(message: BusCall, limitMs?: number): Promise<unknown[]> {
    const what = `${message.interface}.${message.member}`;
    return new Promise((resolve, reject) => {
      if (this.closed) return reject(this.closed);
      const timer =
        limitMs === undefined
          ? undefined
          : setTimeout(
              () => fail(new Error(`${what} did not answer within ${limitMs} ms`)),
              limitMs,
            );
      const settle = () => {
        clearTimeout(timer);
        this.pending.delete(fail);
      };
      const fail = (error: Error) => {
        settle();
        reject(error);
      };
      this.pending.add(fail);
      this.bus.invoke({ ...message }, (error, ...values) => {
        if (error) return fail(new BusError(what, error.name ?? '', String(error.message)));
        settle();
        resolve(values);
      });
    });
  }

  async hasOwner(name: string, limitMs?: number): Promise<boolean> {
    const [owned] = await this.call(
      { ...BUS, member: 'NameHasOwner', signature: 's', body: [name] },
      limitMs,
    );
    return owned === true;
  }

  /** Returns the function that ends the subscription. */
  async onSignal(
    match: Pick<BusSignal, 'interface'> & Partial<Pick<BusSignal, 'path' | 'member'>>,
    listener: (signal: BusSignal) => void,
  ): Promise<() => void> {
    const rule = Object.entries({ type: 'signal', ...match })
      .map(([key, value]) => `${key}='${value}'`)
      .join(',');
    const hear = (message: LibraryMessage) => {
      if (message.type !== dbus.messageType.signal) return;
      if (message.interface !== match.interface) return;
      if (match.path && message.path !== match.path) return;
      if (match.member && message.member !== match.member) return;
      listener({ ...(message as BusSignal), body: message.body ?? [] });
    };
    this.bus.connection.on('message', hear);
    const subscription = { ...BUS, signature: 's', body: [rule] };
    await this.call({ ...subscription, member: 'AddMatch' });
    return () => {
      this.bus.connection.off('message', hear);
      if (!this.closed) this.call({ ...subscription, member: 'RemoveMatch' }).catch(() => {});
    };
  }

  /** Calls back when a program takes this name on the bus, and when it gives it up or ends. */
  onOwnerChange(name: string, listener: (hasOwner: boolean) => void): Promise<() => void> {
    return this.onSignal({ interface: BUS.interface, member: 'NameOwnerChanged' }, ({ body }) => {
      const [changed, , newOwner] = body;
      if (changed === name) listener(newOwner !== '');
    });
  }

  /** Calls back when the program that goes by this name leaves the bus. */
  onOwnerLost(name: string, listener: () => void): Promise<() => void> {
    return this.onOwnerChange(name, hasOwner => {
      if (!hasOwner) listener();
    });
  }

  /** Lets others find us by this name too. */
  async takeName(name: string): Promise<void> {
    await this.call({ ...BUS, member: 'RequestName', signature: 'su', body: [name, 0] });
  }

  /** Answers what others ask of the object at this path. */
  serve(path: string, object: BusObject): void {
    this.objects.set(path, object);
  }

  /** Tells everybody who listens. */
  signal({ path, interface: name, member, signature, body }: Omit<BusCall, 'destination'>): void {
    if (!this.closed) this.bus.sendSignal(path, name, member, signature, body);
  }

  close(): void {
    this.end(new Error('The connection to the session bus is closed'));
  }

  private answer(call: LibraryMessage): void {
    const isAsked = !this.closed && !(call.flags & NO_REPLY_EXPECTED);
    try {
      const { signature, body } = answerOf(this.objects.get(call.path ?? ''), call);
      if (isAsked) this.bus.sendReply(call, signature, body);
    } catch (error) {
      const { busName = 'org.freedesktop.DBus.Error.Failed', message = '' } = error as BusError;
      if (isAsked) this.bus.sendError(call, busName, message);
    }
  }

  private end(error: Error): void {
    this.closed ??= error;
    this.stream.destroy();
    for (const fail of [...this.pending]) fail(error);
  }
}

/** The called object answered with an error; `busName` is its name on the bus. */
export class BusError extends Error {
  constructor(
    call: string,
    readonly busName: string,
    text: string,
  ) {
    super(`${call} failed: ${text || busName}`);
  }
}

interface Answer {
  readonly signature?: string;
  readonly body?: readonly unknown[];
}

function answerOf(object: BusObject | undefined, call: LibraryMessage): Answer {
  const { interface: name, member = '', body = [] } = call;
  if (object && name === PROPERTIES) return propertyAnswer(object, member, body as string[]);
  // Callers may leave out the interface.
  const interfaces = name ? [object?.[name]] : Object.values(object ?? {});
  const method = interfaces.map(each => each?.methods?.[member]).find(Boolean);
  if (!method) throw new BusError(`${name}.${member}`, UNKNOWN_METHOD, 'there is no such method');
  const answer = method.run(...body);
  return method.answer ? { signature: method.answer, body: answer ?? [] } : {};
}

function propertyAnswer(object: BusObject, member: string, [name = '', key = '']: string[]) {
  const properties = object[name]?.properties?.() ?? {};
  if (member === 'GetAll') return { signature: 'a{sv}', body: [Object.entries(properties)] };
  const value = member === 'Get' && Object.hasOwn(properties, key) && properties[key];
  if (!value) throw new BusError(`${member} ${key}`, UNKNOWN_PROPERTY, 'there is no such property');
  return { signature: 'v', body: [value] };
}

function defaultAddress(): string {
  const runtimeDir = process.env.XDG_RUNTIME_DIR;
  if (!runtimeDir) throw new Error('This session has no message bus');
  return `unix:path=${runtimeDir}/bus`;
}

/** Tries the addresses in their order; a bus may list several. */
async function openSocket(addresses: string): Promise<Socket> {
  let failure: unknown = new Error(`No usable bus address in "${addresses}"`);
  for (const address of addresses.split(';')) {
    const path = socketPath(address);
    if (path === null) continue;
    try {
      return await connected(connect(path));
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

function socketPath(address: string): string | null {
  const [family, text = ''] = address.split(/:(.*)/s);
  if (family !== 'unix') return null;
  const fields = new Map(
    text.split(',').map(field => field.split(/=(.*)/s) as [string, string | undefined]),
  );
  const path = fields.get('path');
  if (path) return decodeURIComponent(path);
  const abstract = fields.get('abstract');
  return abstract ? `\0${decodeURIComponent(abstract)}` : null;
}

function connected(socket: Socket): Promise<Socket> {
  return new Promise((resolve, reject) => {
    socket.once('error', reject);
    socket.once('connect', () => {
      socket.off('error', reject);
      resolve(socket);
    });
  });
}

/** What we use of the library; its own types leave most of it out. */
interface DbusLibrary {
  createClient(options: { stream: Socket }): LibraryBus;
  readonly messageType: { readonly signal: number; readonly methodCall: number };
}

interface LibraryBus {
  readonly connection: EventEmitter<{ message: [LibraryMessage]; error: [Error] }>;
  invoke(
    message: BusCall,
    callback: (error: { name?: string; message: string } | null, ...values: unknown[]) => void,
  ): void;
  sendSignal(
    path: string,
    name: string,
    member: string,
    signature?: string,
    body?: readonly unknown[],
  ): void;
  sendReply(call: LibraryMessage, signature?: string, body?: readonly unknown[]): void;
  sendError(call: LibraryMessage, name: string, text: string): void;
}

type LibraryMessage = Partial<BusSignal> & { readonly type: number; readonly flags: number };
