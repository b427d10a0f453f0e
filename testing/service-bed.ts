import { hash, randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, vi } from 'vitest';
import { WEB_CLIENT_ID } from '../app/src/config/service-addresses';
import { buildClient, type BuiltClient } from './client';
import { startMailServer, type MailServer, type MailServerOptions } from './mail-server';
import { defaultAccounts } from './mail-server/account';
import { buildServicePrograms, findServicePort, ServiceProgram } from './service-program';

// The service, its engines and the mail server are processes of their own, which take long on a busy machine.
vi.setConfig({ testTimeout: 60_000 });

/** Somebody who has signed in to the service, in a browser of their own. */
export interface ServicePerson {
  readonly email: string;
  readonly password: string;
  readonly token: string;
}

const officeAccount = { email: 'office@example.org', password: 'office-secret' };

type Json = any; // eslint-disable-line @typescript-eslint/no-explicit-any

/**
 * The hosted service as a process of its own, on a real mail server. Ann and Ben can sign in there;
 * each has the mailbox with their address.
 */
export class ServiceBed {
  mail!: MailServer;
  site!: string;
  ann!: ServicePerson;
  ben!: ServicePerson;
  /** The mailbox that both use, as Ann reaches it. She has added it to the service. */
  office!: ServicePerson;
  /** Where the service keeps everything. */
  dataFolder!: string;
  service!: ServiceProgram;

  /**
   * @param options `site` adds the browser client, which takes the whole build, and `office` a mailbox that
   *   several people share
   */
  constructor(
    options: MailServerOptions & {
      readonly people?: 'none';
      readonly site?: boolean;
      readonly office?: boolean;
      readonly env?: Readonly<Record<string, string>>;
    } = {},
  ) {
    let built: Pick<BuiltClient, 'path' | 'remove'>;
    beforeAll(async () => {
      built = await (options.site ? buildClient() : buildServicePrograms());
      const program = built.path;
      const shared = options.office ? [officeAccount] : [];
      this.mail = await startMailServer({
        ...options,
        accounts: [...(options.accounts ?? defaultAccounts), ...shared],
      });
      this.dataFolder = await mkdtemp(join(tmpdir(), 'quenby-service-'));
      this.service = new ServiceProgram({
        program,
        dataFolder: this.dataFolder,
        port: await findServicePort(),
        // So that it trusts the mail server.
        env: { NODE_EXTRA_CA_CERTS: this.mail.certificateFile, ...options.env },
      });
      this.site = this.service.site;
      if (options.people === 'none') return this.start();
      for (const account of this.mail.accounts) {
        if (account === officeAccount) continue;
        await this.service.addPerson(account, `${account.email.replace(/@.*/, '')} Example`);
        await this.service.addMailbox(this.mail, account, account.email);
      }
      const [ann, ben] = this.mail.accounts;
      if (options.office) await this.service.addMailbox(this.mail, officeAccount, ann!.email);
      await this.start();
      [this.ann, this.ben] = await Promise.all([this.signIn(ann!), this.signIn(ben!)]);
      this.office = { ...this.ann, ...officeAccount };
      if (options.office) await this.share(this.office, this.ben);
    }, 120_000);
    afterAll(async () => {
      await this.service?.stop('SIGKILL');
      await this.mail?.stop();
      await rm(this.dataFolder, { recursive: true, force: true, maxRetries: 5 });
      await built?.remove();
    });
  }

  /** Lets somebody use the mailbox, who adds it to their mail. */
  async share({ email }: Pick<ServicePerson, 'email'>, person: ServicePerson): Promise<void> {
    await this.run(['mailbox', email, '--for', person.email], '');
    const { json } = await this.ask('GET /v1/mailboxes/available', { as: person });
    const { id } = json.find(({ emailAddress }: Json) => emailAddress === email);
    await this.ask('POST /v1/mailboxes/available', { as: person, body: { id } });
  }

  /** What the service has printed since it was started last. */
  get output(): string {
    return this.service.output;
  }

  start(options?: readonly string[]): Promise<void> {
    return this.service.start(options);
  }

  stop(signal?: 'SIGTERM' | 'SIGKILL'): Promise<void> {
    return this.service.stop(signal);
  }

  /** One of the service's commands, beside the running one. Gives what it has printed. */
  run(args: readonly string[], input: string): Promise<string> {
    return this.service.run(args, input);
  }

  /** As the browser client does it, with a person at its pages. */
  async signIn({ email, password }: { email: string; password: string }): Promise<ServicePerson> {
    const browser = new FormBrowser(this.site);
    const verifier = randomUUID() + randomUUID();
    const redirectUri = `${this.site}/auth/callback`;
    const query = new URLSearchParams({
      response_type: 'code',
      client_id: WEB_CLIENT_ID,
      redirect_uri: redirectUri,
      scope: 'mail',
      state: 'state',
      code_challenge: hash('sha256', verifier, 'base64url'),
      code_challenge_method: 'S256',
    });
    await browser.open(`/oauth/authorize?${query}`);
    await browser.submit({ email, password });
    await browser.submit({ choice: 'continue' });
    const code = new URL(browser.address).searchParams.get('code');
    const body = { code, codeVerifier: verifier, redirectUri, clientId: WEB_CLIENT_ID };
    const answer = await this.ask('POST /v1/auth/oauth', { body });
    if (!answer.json?.token) throw new Error(`No sign-in: ${JSON.stringify(answer.json)}`);
    return { email, password, token: answer.json.token as string };
  }

  /** `line`: method and path, as in "GET /v1/accounts". */
  async request(
    line: string,
    {
      as,
      body,
      ...options
    }: { as?: ServicePerson; body?: unknown } & Omit<RequestInit, 'body'> = {},
  ): Promise<Response> {
    const [method = '', path = ''] = line.split(' ');
    return fetch(`${this.site}${path}`, {
      method,
      redirect: 'manual',
      ...options,
      headers: { ...(as && authorization(as)), ...options.headers },
      ...(body !== undefined && { body: isRaw(body) ? body : JSON.stringify(body) }),
    });
  }

  async ask(line: string, options?: Parameters<ServiceBed['request']>[1]) {
    const response = await this.request(line, options);
    const text = await response.text();
    const json = text.startsWith('{') || text.startsWith('[') ? (JSON.parse(text) as Json) : null;
    return { status: response.status, json };
  }

  /** The id of the mailbox with the person's own address. */
  async mailboxOf(person: ServicePerson): Promise<string> {
    const { json } = await this.ask('GET /v1/accounts', { as: person });
    return json.find(({ emailAddress }: Json) => emailAddress === person.email).accountId;
  }

  /** All that a browser gets of the person's mailbox when it begins. */
  async snapshot(as: ServicePerson, after?: string): Promise<LineReader> {
    const query = after === undefined ? '' : `?after=${after}`;
    const path = `/mail/${await this.mailboxOf(as)}/snapshot${query}`;
    const reader = await LineReader.open(this, path, as);
    await reader.end();
    return reader;
  }

  /** What changes from now on, or since the cursor. */
  async stream(as: ServicePerson, cursor?: string): Promise<LineReader> {
    const mailboxId = await this.mailboxOf(as);
    const from = cursor ?? (await this.ask(`GET /mail/${mailboxId}/head`, { as })).json.cursor;
    return LineReader.open(this, `/mail/${mailboxId}/streaming?cursor=${from}`, as);
  }

  /** Hands a task over as the browser client does. Gives its id. */
  async queue(as: ServicePerson, className: string, fields: object): Promise<string> {
    const aid = await this.mailboxOf(as);
    const id = `local-${randomUUID().slice(0, 13)}`;
    const task = { id, aid, status: 'local', ...fields, __cls: className };
    const body = { type: 'queue-task', task };
    const { status } = await this.ask(`POST /mail/${aid}/tasks`, { as, body });
    if (status !== 200) throw new Error(`${className} was refused with ${status}`);
    return id;
  }
}

export function authorization({ token }: Pick<ServicePerson, 'token'>): Record<string, string> {
  return { Authorization: `Basic ${btoa(`${token}:`)}` };
}

function isRaw(body: unknown): body is Uint8Array<ArrayBuffer> | string | FormData {
  return typeof body === 'string' || body instanceof Uint8Array || body instanceof FormData;
}

/** Somebody who fills in the forms of the service's pages. */
export class FormBrowser {
  address = '';
  page = '';
  cookie = '';

  constructor(
    private readonly site: string,
    private readonly headers: Readonly<Record<string, string>> = {},
  ) {}

  open(path: string): Promise<void> {
    return this.load(new URL(path, this.site).href, {});
  }

  /** Sends the page's form: what stands in it, and what somebody types. */
  submit(typed: Readonly<Record<string, string>>): Promise<void> {
    const [, action = ''] = /<form[^>]* action="([^"]*)"/s.exec(this.page) ?? [];
    const hidden = this.page.matchAll(/<input[^>]*type="hidden"[^>]*>/gs);
    const fields = [...hidden].map(([input]) => [
      attribute(input, 'name'),
      attribute(input, 'value'),
    ]);
    const body = new URLSearchParams([...fields, ...Object.entries(typed)] as string[][]);
    const headers = { Origin: this.site };
    return this.load(new URL(unescaped(action), this.address).href, {
      method: 'POST',
      body,
      headers,
    });
  }

  /** Follows redirects as long as they stay on the site and lead to pages. */
  private async load(address: string, options: RequestInit): Promise<void> {
    this.address = address;
    const response = await fetch(address, {
      ...options,
      redirect: 'manual',
      headers: { ...this.headers, Accept: 'text/html', Cookie: this.cookie, ...options.headers },
    });
    const [cookie] = response.headers.getSetCookie();
    if (cookie) this.cookie = cookie.replace(/;.*/, '');
    this.page = await response.text();
    const location = response.headers.get('location');
    if (!location) return;
    const next = new URL(location, address);
    this.address = next.href;
    if (next.origin === this.site && next.pathname !== '/auth/callback') {
      await this.load(next.href, {});
    }
  }
}

function attribute(tag: string, name: string): string {
  return unescaped(new RegExp(` ${name}="([^"]*)"`).exec(tag)?.[1] ?? '');
}

function unescaped(text: string): string {
  return text.replace(/&#(\d+);/g, (_, code: string) => String.fromCharCode(Number(code)));
}

/** A long answer of the service, line by line. */
export class LineReader {
  readonly lines: Json[] = [];
  hasEnded = false;
  status = 0;
  private readonly gone = new AbortController();
  private readonly waiters = new Set<() => void>();

  static async open(bed: ServiceBed, path: string, as: ServicePerson): Promise<LineReader> {
    const reader = new LineReader();
    const { signal } = reader.gone;
    const response = await bed.request(`GET ${path}`, { as, signal });
    reader.status = response.status;
    void reader.read(response).catch(() => undefined);
    return reader;
  }

  /** The first object of a class that fits, from those that came already or will come. */
  async object(modelClass: string, fits: (object: Json) => boolean = () => true): Promise<Json> {
    const line = await this.line(
      line => line.modelClass === modelClass && line.modelJSONs.some(fits),
    );
    return line.modelJSONs.find(fits);
  }

  async line(fits: (line: Json) => boolean, limit = 40_000): Promise<Json> {
    const deadline = performance.now() + limit;
    for (;;) {
      const line = this.lines.find(fits);
      if (line) return line;
      const left = deadline - performance.now();
      if (this.hasEnded || left <= 0) {
        throw new Error(`That line did not come, but ${JSON.stringify(this.lines).slice(-3000)}`);
      }
      await this.news(left);
    }
  }

  async end(): Promise<void> {
    while (!this.hasEnded) await this.news(20_000);
  }

  /** The task as it is when it is over. */
  endOf(taskId: string): Promise<Json> {
    return this.object(
      'Task',
      ({ id, status }) => id === taskId && ['complete', 'cancelled'].includes(status),
    );
  }

  close(): void {
    this.gone.abort();
  }

  private async news(limit: number): Promise<void> {
    let timer: NodeJS.Timeout | undefined;
    await new Promise<void>(resolve => {
      this.waiters.add(resolve);
      timer = setTimeout(resolve, limit);
    });
    clearTimeout(timer);
  }

  private async read(response: Response): Promise<void> {
    let rest = '';
    try {
      for await (const text of response.body!.pipeThrough(new TextDecoderStream())) {
        const lines = (rest + text).split('\n');
        rest = lines.pop()!;
        this.lines.push(...lines.filter(line => line !== '').map(line => JSON.parse(line)));
        this.tell();
      }
    } finally {
      this.hasEnded = true;
      this.tell();
    }
  }

  private tell(): void {
    for (const resolve of this.waiters) resolve();
    this.waiters.clear();
  }
}
