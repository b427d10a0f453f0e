import { Platform } from 'quenby-exports';
import { INSTRUCTIONS } from './instructions';
import { registerTools } from './mcp-tools';

type Protocol = typeof import('./mcp-protocol');
type Transport = InstanceType<Protocol['WebStandardStreamableHTTPServerTransport']>;

/** Most assistants never say that they have ended. Whoever comes back to a session that is gone begins a new one. */
const MOST_SESSIONS = 50;

/** Answers assistants. The main process listens for us, and lets in only who has the token. */
export class McpHttpServer {
  private isListening = false;
  /** By session id; the one that was used last stands at the end. */
  private readonly sessions = new Map<string, Transport>();

  /** Rejects with the listener's error, whose code is "EADDRINUSE" when another program has the port. */
  async start(port: number): Promise<void> {
    await this.stop();
    const protocol = await import('./mcp-protocol');
    await Platform.listenForAssistants(port, request => this.answer(protocol, request));
    this.isListening = true;
  }

  /** Resolves when nobody is connected any more. */
  async stop(): Promise<void> {
    for (const transport of [...this.sessions.values()]) await transport.close().catch(() => {});
    this.sessions.clear();
    if (!this.isListening) return;
    this.isListening = false;
    await Platform.mcpBridge.stopListening();
  }

  isRunning(): boolean {
    return this.isListening;
  }

  private async answer(protocol: Protocol, request: Request): Promise<Response> {
    const id = request.headers.get('mcp-session-id');
    const session = this.sessions.get(id ?? '');
    if (session) {
      this.sessions.delete(id!);
      this.sessions.set(id!, session);
      return session.handleRequest(request);
    }
    // We have started anew since. Only this status tells an assistant to begin a new session.
    const status = id === null ? 400 : 404;
    if (request.method !== 'POST') return refusal(-32000, INVALID_SESSION, status);

    let message: unknown;
    try {
      message = await request.json();
    } catch {
      return refusal(-32700, 'Parse error');
    }
    if ([message].flat().some(protocol.isInitializeRequest)) {
      const transport = await this.openSession(protocol);
      return transport.handleRequest(request, { parsedBody: message });
    }
    const reason = id === null ? 'Bad Request: No valid session ID provided' : INVALID_SESSION;
    return refusal(-32000, reason, status);
  }

  private async openSession(protocol: Protocol): Promise<Transport> {
    const transport = new protocol.WebStandardStreamableHTTPServerTransport({
      sessionIdGenerator: () => crypto.randomUUID(),
      onsessioninitialized: id => {
        this.sessions.set(id, transport);
        const [unused] = this.sessions.values();
        if (this.sessions.size > MOST_SESSIONS) void unused!.close();
      },
    });
    transport.onclose = () => void this.sessions.delete(transport.sessionId ?? '');
    await this._createServer(protocol).connect(transport);
    return transport;
  }

  _createServer({ McpServer, CfWorkerJsonSchemaValidator, z }: Protocol) {
    const server = new McpServer(
      { name: 'quenby', version: '1.0.0' },
      // The library's usual validator makes code at run time.
      { instructions: INSTRUCTIONS, jsonSchemaValidator: new CfWorkerJsonSchemaValidator() },
    );
    registerTools(server, z);
    return server;
  }
}

const INVALID_SESSION = 'Bad Request: Invalid or missing session';

function refusal(code: number, message: string, status = 400): Response {
  const body = { jsonrpc: '2.0', error: { code, message }, id: null };
  return Response.json(body, { status });
}
