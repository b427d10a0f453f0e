export type AccessLevel = 'read-only' | 'read-write' | 'read-write-send';

/** How far assistants may go in one account. */
export interface AccountAccess {
  readonly enabled?: boolean;
  /** Labels too. */
  readonly excludedFolderIds?: readonly string[];
}

/** By account. An empty map opens all of them, any other only those that it names. */
export type EnabledAccounts = Readonly<Record<string, AccountAccess>>;

export interface McpSettings {
  readonly enabled: boolean;
  readonly port: number;
  /** Whatever else the file says allows reading only. */
  readonly accessLevel: AccessLevel | string;
  readonly enabledAccounts: EnabledAccounts;
}

/** As they are now. The settings have no defaults of their own for these keys. */
export function getMcpConfig(): McpSettings {
  const stored = AppEnv.config.get('core.mcp') ?? {};
  return {
    enabled: Boolean(stored.enabled),
    port: stored.port || 2587,
    accessLevel: stored.accessLevel || 'read-only',
    enabledAccounts: stored.enabledAccounts || {},
  };
}
