import { Platform } from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import { McpHttpServer } from './mcp-http-server';
import { getMcpConfig, type McpSettings } from './mcp-settings';

type ServerState = Pick<McpSettings, 'enabled' | 'port'>;

/** Keeps the server as the settings want it, and knows the token. Only the main window has a server. */
class McpServerManager extends QuenbyStore {
  private readonly server = new McpHttpServer();
  private error: string | null = null;
  private watcher: { dispose(): void } | null = null;
  private last: ServerState | null = null;
  /** One after the other: two changes in a row would otherwise leave whichever ends last. */
  private lastChange: Promise<void> = Promise.resolve();
  /** A copy: the main process has the token, and answers later. */
  private token: string | null = null;
  private isKept = true;
  private isAskingForToken = false;

  activate(): void {
    const reconcile = () => void this._reconcileServerState();
    this.watcher = AppEnv.config.onDidChange('core.mcp', reconcile);
    reconcile();
  }

  deactivate(): void {
    this.watcher?.dispose();
    this.watcher = null;
    void this.server.stop();
  }

  isRunning(): boolean {
    return this.server.isRunning();
  }

  /** Why the server does not run; null when nothing is wrong. */
  getError(): string | null {
    return this.error;
  }

  /** Empty until the main process has told it; the store's listeners hear of that. */
  getToken(): string {
    if (this.token === null) void this.askForToken();
    return this.token ?? '';
  }

  /** Whether the token will be the same when the program runs again. */
  isTokenKept(): boolean {
    return this.isKept;
  }

  /** Whoever has the former one is locked out from their next request on. */
  regenerateToken(): void {
    const token = crypto.randomUUID();
    this.token = token;
    void this.take(Platform.mcpBridge.replaceToken(token));
  }

  _reconcileServerState(): Promise<void> {
    const { enabled, port } = getMcpConfig();
    const { last } = this;
    this.last = { enabled, port };
    if (last?.enabled !== enabled || last.port !== port) {
      this.lastChange = this.lastChange.then(() => this.change({ enabled, port }));
    }
    return this.lastChange;
  }

  private async change({ enabled, port }: ServerState): Promise<void> {
    if (enabled) {
      await this.start(port);
    } else {
      if (!this.server.isRunning()) return;
      await this.server.stop();
      this.error = null;
    }
    this.trigger();
  }

  private async start(port: number): Promise<void> {
    try {
      await this.server.stop();
      await this.server.start(port);
      this.error = null;
    } catch (error) {
      const { code, message } = error as { readonly code?: string; readonly message?: string };
      this.error =
        code === 'EADDRINUSE'
          ? `Port ${port} is already in use. Choose a different port.`
          : message || 'Unknown error starting MCP server';
      console.error('[MCP Server]', this.error);
    }
  }

  private async askForToken(): Promise<void> {
    if (this.isAskingForToken) return;
    this.isAskingForToken = true;
    await this.take(Platform.mcpBridge.token());
    this.isAskingForToken = false;
  }

  private async take(answer: ReturnType<typeof Platform.mcpBridge.token>): Promise<void> {
    try {
      const { token, isKept } = await answer;
      // It may have been replaced meanwhile.
      this.token ??= token;
      this.isKept = isKept;
      this.trigger();
    } catch (error) {
      AppEnv.reportError(error);
    }
  }
}

export const McpServerManagerStore = new McpServerManager();
