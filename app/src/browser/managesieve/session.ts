/*
 * Talks to a ManageSieve server over one socket. Opening goes from a plain connection through
 * STARTTLS to the login, and the password is sent only under TLS. Commands go through command(),
 * which writes one and reads the next answer, so a caller has to await each before sending
 * another. The socket and its reader belong together: listenTo replaces both, and close() drops
 * both.
 */
import { connect, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import { secureOptions, type ServerTrust } from '../../../../engine/connection/server-trust';
import type { ServerScript, ServerScripts } from '../../platform/managesieve';
import { parseQuoted, quoted } from '../../sieve/quoted-string';
import { ResponseReader, type ResponseLine } from './response-reader';

const PORT = 4190;
const CONNECT_TIMEOUT_MS = 5000;
const COMMAND_TIMEOUT_MS = 10_000;

type Capabilities = ServerScripts['capabilities'];

/** One conversation with a server about its filters (RFC 5804), command by command. */
export class ManageSieveSession {
  private socket: Socket | null = null;
  private reader: ResponseReader | null = null;

  constructor(
    private readonly host: string,
    private readonly options: ServerTrust = {},
  ) {}

  async open(username: string, password: string): Promise<Capabilities> {
    await this.connect();
    const capabilities = await this.startTLS();
    await this.authenticate(username, password);
    // Who leads many people to their servers knows only now what the right one can do.
    return { ...capabilities, ...parseCapabilities(await this.command('CAPABILITY')) };
  }

  /** Ends the connection at once. */
  close() {
    this.socket?.on('error', () => {});
    // A command that is still waiting fails, since its reader hears the socket close.
    this.socket?.destroy();
    this.socket = null;
    this.reader = null;
  }

  async listScripts(): Promise<ServerScript[]> {
    return (await this.command('LISTSCRIPTS')).flatMap(({ text }) => {
      const name = parseQuoted(text);
      // Looks only behind the name, so a script that is itself called "active" does not count as
      // active.
      return name ? [{ name: name.value, active: /\bACTIVE\b/i.test(name.rest) }] : [];
    });
  }

  async getScript(name: string): Promise<string> {
    const lines = await this.command(`GETSCRIPT ${quoted(name)}`);
    const line = lines.find(({ text }) => text.startsWith('"'));
    // The reader puts a literal into the line as a JSON string, so both forms start with a quote.
    // An empty literal is a valid, empty script and passes.
    const body = line && (line.literal ?? parseQuoted(line.text)?.value);
    // Taken for empty, it would be written over.
    if (body === undefined) throw new Error(`The script "${name}" could not be read`);
    return body;
  }

  /** Fails with what the server finds wrong in it. */
  async checkScript(body: string): Promise<void> {
    await this.commandWithLiteral('CHECKSCRIPT', body);
  }

  async putScript(name: string, body: string): Promise<void> {
    await this.commandWithLiteral(`PUTSCRIPT ${quoted(name)}`, body);
  }

  async setActive(name: string): Promise<void> {
    await this.command(`SETACTIVE ${quoted(name)}`);
  }

  private async connect(): Promise<void> {
    const socket = connect(PORT, this.host);
    this.listenTo(socket, CONNECT_TIMEOUT_MS, `Timed out connecting to ${this.host}:${PORT}`);
    // Changes only the limit, from 5 to 10 seconds; the listener from listenTo stays.
    socket.once('connect', () => socket.setTimeout(COMMAND_TIMEOUT_MS));
    // The server speaks first. What it claims here, before TLS, is not kept.
    await this.reader!.response();
  }

  private async startTLS(): Promise<Capabilities> {
    await this.command('STARTTLS');
    const plain = this.socket!;
    // Somebody on the way could have put it there, for us to take as said under TLS.
    if (!this.reader!.release()) throw new Error('The server spoke before it could do so securely');
    plain.setTimeout(0);
    const server = { ...this.options, host: this.host };
    const secure = connectSecurely({ socket: plain, ...secureOptions(server) });
    this.listenTo(secure, COMMAND_TIMEOUT_MS, 'Timed out waiting for the server');
    // Once TLS stands, the server sends its capabilities without being asked.
    return parseCapabilities(await this.reader!.response());
  }

  private async authenticate(username: string, password: string): Promise<void> {
    // PLAIN wants three parts divided by NUL; the first, whom to act for, stays empty.
    const message = Buffer.from(`\0${username}\0${password}`).toString('base64');
    await this.commandWithLiteral('AUTHENTICATE "PLAIN"', message);
  }

  private async command(text: string): Promise<ResponseLine[]> {
    if (!this.socket || !this.reader) throw new Error('Not connected');
    this.socket.write(`${text}\r\n`);
    return this.reader.response();
  }

  private commandWithLiteral(command: string, text: string): Promise<ResponseLine[]> {
    // Counts bytes, not characters: "ü" is announced as {2+}. The plus means that the text follows
    // without waiting for the server's consent.
    return this.command(`${command} {${Buffer.byteLength(text)}+}\r\n${text}`);
  }

  private listenTo(socket: Socket, timeout: number, complaint: string) {
    // The reader keeps the first error it hears, so a waiting command fails with this complaint
    // and not with the close that follows.
    socket.setTimeout(timeout, () => socket.destroy(new Error(complaint)));
    this.socket = socket;
    this.reader = new ResponseReader(socket);
  }
}

/** What the server says that it can do, by names in capitals. */
function parseCapabilities(lines: readonly ResponseLine[]): Capabilities {
  const entries = lines.flatMap(({ text }) => {
    const name = parseQuoted(text);
    // '"sieve" "fileinto"' becomes SIEVE with "fileinto"; a name without a value gets an empty
    // text.
    return name ? [[name.value.toUpperCase(), parseQuoted(name.rest.trim())?.value ?? '']] : [];
  });
  return Object.fromEntries(entries);
}
