import { randomBytes } from 'node:crypto';
import { SessionBus, type BusCall, type Variant } from '../session-bus';

const SERVICE = 'org.freedesktop.secrets';
const SERVICE_PATH = '/org/freedesktop/secrets';
const ATTRIBUTES = [['application', 'quenby']] as const;
const LABEL = 'Quenby';
const KEY_BYTES = 32;
/** What the person is told in their language. */
const KEYRING_TEXTS = {
  locked: 'Quenby keeps your passwords in the keyring of your desktop. Unlock it to go on.',
};
/** The service's answer for "no such object" and "no question needed". */
const NOTHING = '/';
/** Far more than a working service takes. Questions to the person have no limit. */
const ANSWER_LIMIT_MS = 10_000;
/** To make something, it writes its file. After an installation a slow disk is busy for a while. */
const WRITING_LIMIT_MS = 60_000;

type ObjectPath = string;
type Secret = readonly [session: ObjectPath, parameters: Buffer, value: Buffer, type: string];

/** Whether a secret service answers; starts the desktop's own when it isn't running yet. */
export async function isSecretServiceAnswering(limitMs: number): Promise<boolean> {
  let bus: SessionBus | undefined;
  try {
    bus = await SessionBus.connect();
    await bus.call(serviceCall('ReadAlias', 's', ['default']), limitMs);
    return true;
  } catch {
    return false;
  } finally {
    bus?.close();
  }
}

/**
 * The keys that the desktop's keyring holds for us, made on first use. There is more than one only
 * when two instances made theirs at the same moment, and then both have encrypted something.
 * Unlocking the keyring may ask the person for its password.
 *
 * @param untilAskable is awaited before that question alone
 */
export async function readOrMakeKeys(
  untilAskable: () => Promise<void>,
): Promise<readonly Buffer[]> {
  const bus = await SessionBus.connect();
  try {
    const service = new SecretService(bus, untilAskable);
    const found = await service.readKeys();
    return found.length > 0 ? found : [await service.makeKey()];
  } finally {
    bus.close();
  }
}

class SecretService {
  private session: ObjectPath | undefined;

  constructor(
    private readonly bus: SessionBus,
    private readonly untilAskable: () => Promise<void>,
  ) {}

  async readKeys(): Promise<Buffer[]> {
    const [unlocked, locked] = (await this.ask('SearchItems', 'a{ss}', [ATTRIBUTES])) as [
      ObjectPath[],
      ObjectPath[],
    ];
    if (locked.length > 0) await this.unlock(locked);
    const items = [...unlocked, ...locked];
    if (items.length === 0) return [];
    const [secrets] = (await this.ask('GetSecrets', 'aoo', [items, await this.openSession()])) as [
      [ObjectPath, Secret][],
    ];
    const keys = secrets.map(([, [, , value]]) => value);
    if (keys.some(key => key.length !== KEY_BYTES)) {
      throw new Error(`The keyring's entry "${LABEL}" does not hold a key`);
    }
    return keys;
  }

  async makeKey(): Promise<Buffer> {
    const collection = await this.defaultCollection();
    const key = randomBytes(KEY_BYTES);
    const secret = [await this.openSession(), Buffer.alloc(0), key, 'application/octet-stream'];
    const properties: [string, Variant][] = [
      ['org.freedesktop.Secret.Item.Label', ['s', LABEL]],
      ['org.freedesktop.Secret.Item.Attributes', ['a{ss}', ATTRIBUTES]],
    ];
    // Never in place of an existing item: another instance may just have made one, and used it.
    const [item, question] = (await this.ask(
      { path: collection, interface: 'org.freedesktop.Secret.Collection', member: 'CreateItem' },
      'a{sv}(oayays)b',
      [properties, secret, false],
    )) as [ObjectPath, ObjectPath];
    if (item === NOTHING) await this.answerOf(question);
    return key;
  }

  private async defaultCollection(): Promise<ObjectPath> {
    const [existing] = (await this.ask('ReadAlias', 's', ['default'])) as [ObjectPath];
    if (existing !== NOTHING) {
      await this.unlock([existing]);
      return existing;
    }
    const properties: [string, Variant][] = [
      ['org.freedesktop.Secret.Collection.Label', ['s', 'Default keyring']],
    ];
    const [made, question] = (await this.ask('CreateCollection', 'a{sv}s', [
      properties,
      'default',
    ])) as [ObjectPath, ObjectPath];
    return made === NOTHING ? ((await this.answerOf(question)) as ObjectPath) : made;
  }

  private async unlock(objects: readonly ObjectPath[]): Promise<void> {
    const [, question] = (await this.ask('Unlock', 'ao', [objects])) as [unknown, ObjectPath];
    if (question !== NOTHING) await this.answerOf(question);
  }

  /** Lets the service ask the person, and waits until they have answered. */
  private async answerOf(question: ObjectPath): Promise<unknown> {
    const prompt = { path: question, interface: 'org.freedesktop.Secret.Prompt' };
    const subscriptions: (() => void)[] = [];
    try {
      return await new Promise<unknown>((resolve, reject) => {
        const begin = async () => {
          subscriptions.push(
            await this.bus.onSignal({ ...prompt, member: 'Completed' }, ({ body }) => {
              const [isDismissed, [, [result]]] = body as [boolean, [unknown, [unknown]]];
              if (isDismissed) reject(new Error(KEYRING_TEXTS.locked));
              else resolve(result);
            }),
            await this.bus.onOwnerLost(SERVICE, () =>
              reject(new Error('The secret service ended while it was asking')),
            ),
          );
          await this.untilAskable();
          await this.ask({ ...prompt, member: 'Prompt' }, 's', ['']);
        };
        begin().catch(reject);
      });
    } finally {
      for (const unsubscribe of subscriptions) unsubscribe();
    }
  }

  private async openSession(): Promise<ObjectPath> {
    // "plain" is the transport on the person's own socket, not how the keyring stores the key.
    const opening = ['plain', ['s', '']];
    this.session ??= (await this.ask('OpenSession', 'sv', opening))[1] as ObjectPath;
    return this.session;
  }

  private ask(
    call: string | Pick<BusCall, 'path' | 'interface' | 'member'>,
    signature: string,
    body: readonly unknown[],
  ): Promise<unknown[]> {
    const message =
      typeof call === 'string'
        ? serviceCall(call, signature, body)
        : { destination: SERVICE, ...call, signature, body };
    const isWriting = message.member.startsWith('Create');
    return this.bus.call(message, isWriting ? WRITING_LIMIT_MS : ANSWER_LIMIT_MS);
  }
}

function serviceCall(member: string, signature: string, body: readonly unknown[]): BusCall {
  return {
    destination: SERVICE,
    path: SERVICE_PATH,
    interface: 'org.freedesktop.Secret.Service',
    member,
    signature,
    body,
  };
}
