import { randomUUID } from 'node:crypto';
import type { HostSecrets } from '../../../../host/contract';
import type { McpToken } from '../../platform/mcp-listener';
import type { ConfigPersistenceManager } from '../config-persistence-manager';

const KEY = 'core.mcp.token';
const TOKEN = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;

/**
 * The token that assistants must show. The settings only hold it encrypted. Where the desktop has no
 * secret service, it lives as long as the program.
 */
export class McpTokenKeeper {
  private present: Promise<McpToken> | undefined;

  constructor(
    private readonly config: Pick<ConfigPersistenceManager, 'settings' | 'setRawValue'>,
    private readonly secrets: HostSecrets,
  ) {}

  /** Makes one when there is none. */
  read(): Promise<McpToken> {
    this.present ??= this.load();
    return this.present;
  }

  replace(token: string): Promise<McpToken> {
    if (!TOKEN.test(token)) throw new Error('mcp:replace-token - this is no token');
    const former = this.present;
    // After what is still being stored, which would otherwise come last.
    this.present = Promise.resolve(former).then(() => this.store(token));
    return this.present;
  }

  private async load(): Promise<McpToken> {
    const stored = storedToken(this.config.settings);
    if (!stored) return this.store(randomUUID());
    if (TOKEN.test(stored)) return this.store(stored);
    // Once there is a secret service again, assistants get in as before.
    if (!(await this.secrets.isAvailable())) return { token: randomUUID(), isKept: false };
    const token = await this.decrypt(stored);
    return token ? { token, isKept: true } : this.store(randomUUID());
  }

  private async decrypt(stored: string): Promise<string | null> {
    const decrypt = () => this.secrets.decrypt(Buffer.from(stored, 'base64'));
    try {
      // A keyring that is only locked opens when somebody wants to encrypt.
      return await decrypt().catch(() => this.secrets.encrypt('').then(decrypt));
    } catch (error) {
      console.warn('[MCP Server] The token could not be read, and is replaced', error);
      return null;
    }
  }

  private async store(token: string): Promise<McpToken> {
    let encrypted: string | undefined;
    try {
      if (await this.secrets.isAvailable()) {
        encrypted = Buffer.from(await this.secrets.encrypt(token)).toString('base64');
      }
    } catch (error) {
      console.warn('[MCP Server] The token could not be stored', error);
    }
    this.config.setRawValue(KEY, encrypted);
    return { token, isKept: encrypted !== undefined };
  }
}

function storedToken(settings: Readonly<Record<string, any>>): string | null {
  const stored: unknown = settings.core?.mcp?.token;
  return typeof stored === 'string' ? stored : null;
}
