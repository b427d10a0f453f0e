import { askApplication } from './application-requests';

/** Who signs in to which server. */
export interface SieveLogin {
  readonly host: string;
  readonly username: string;
  readonly password: string;
  /** The person trusts the server whatever its certificate says. */
  readonly allowsUnprovenCertificate?: boolean;
  /** Or this one alone, in PEM. */
  readonly trustedCertificate?: string | undefined;
}

export interface ServerScript {
  readonly name: string;
  /** At most one script of an account is. */
  readonly active: boolean;
  /** Only of the active script, and of the client's own. */
  readonly body?: string;
}

export interface ServerScripts {
  /** In the server's order. */
  readonly scripts: readonly ServerScript[];
  /** Values by name, in capitals; SIEVE lists what scripts may use. */
  readonly capabilities: Readonly<Record<string, string>>;
}

/** What the main process does on mail servers for the pages, which have no connections of their own. */
export type ManageSieveRequests = {
  'managesieve:fetch-scripts': (login: SieveLogin) => ServerScripts;
  'managesieve:publish': (login: SieveLogin, script: string) => ServerScripts;
  'managesieve:adopt-strip': (login: SieveLogin, filterIds: readonly string[]) => number;
};

/** The filters that run on a mail server. Each operation signs in anew. */
export class ManageSieveClient {
  constructor(
    private readonly host: string,
    private readonly options: Pick<SieveLogin, 'allowsUnprovenCertificate'> = {},
  ) {}

  fetchScripts(username: string, password: string): Promise<ServerScripts> {
    return askApplication('managesieve:fetch-scripts', this.login(username, password));
  }

  /** Makes the server run our script, beside another one that is active. */
  publishQuenbyScript(username: string, password: string, script: string): Promise<ServerScripts> {
    return askApplication('managesieve:publish', this.login(username, password), script);
  }

  /** Takes filters of a webmail out of the active script. Resolves with how many were there. */
  adoptStrip(username: string, password: string, filterIds: readonly string[]): Promise<number> {
    return askApplication('managesieve:adopt-strip', this.login(username, password), filterIds);
  }

  private login(username: string, password: string): SieveLogin {
    return { host: this.host, username, password, ...this.options };
  }
}
