import { askApplication, tellApplication } from './application-requests';
import { ipcBridge } from './ipc';

/** Programs with an AI assistant that we can tell how to reach us. */
export type AssistantProgram = 'claude-desktop' | 'codex' | 'claude-code';

/** What an assistant must show to be let in. */
export interface McpToken {
  readonly token: string;
  /** Whether the next run of the program will know it too. */
  readonly isKept: boolean;
}

/** A request of an assistant, as far as the page needs it. */
export interface McpRequest {
  readonly url: string;
  readonly method: string;
  /** Without the token. */
  readonly headers: readonly (readonly [name: string, value: string])[];
  readonly body: string;
}

export interface McpAnswerHead {
  readonly status: number;
  readonly headers: readonly (readonly [name: string, value: string])[];
}

/** What the main process does for the MCP server, whose page can't listen itself. */
export type McpRequests = {
  /** Hands this page what comes in, until it ends. Rejects with the system's code, such as "EADDRINUSE". */
  'mcp:listen': (port: number) => void;
  'mcp:stop': () => void;
  /** Makes one when there is none. */
  'mcp:token': () => McpToken;
  'mcp:replace-token': (token: string) => McpToken;
  /** Writes address and token into the other program's settings. False when that program is not there. */
  'mcp:add-to-program': (program: AssistantProgram, port: number) => boolean;
};

export type McpMessages = {
  'mcp:answer': [id: string, head: McpAnswerHead];
  'mcp:answer-data': [id: string, bytes: Uint8Array];
  /** Without an answer before it, the request has failed. */
  'mcp:answer-end': [id: string];
};

type Handler = (request: Request) => Promise<Response>;

const LARGEST_PART = 32_768;

/** The open requests, with what ends each. */
const openRequests = new Map<string, AbortController>();
let handle: Handler = async () => Response.error();

/**
 * Has the main process listen on this computer only, for whoever shows the token.
 *
 * @param handler answers what assistants ask
 */
export async function listenForAssistants(port: number, handler: Handler): Promise<void> {
  handle = handler;
  ipcBridge.removeListener('mcp:request', receive).on('mcp:request', receive);
  ipcBridge.removeListener('mcp:request-gone', forget).on('mcp:request-gone', forget);
  await askApplication('mcp:listen', port);
}

/** What else the main process does for the MCP server. */
export const mcpBridge = {
  stopListening: () => askApplication('mcp:stop'),
  token: () => askApplication('mcp:token'),
  replaceToken: (token: string) => askApplication('mcp:replace-token', token),
  addToProgram: (program: AssistantProgram, port: number) =>
    askApplication('mcp:add-to-program', program, port),
};

/** Nobody waits for the answer any more. */
function forget(_event: unknown, id: string): void {
  openRequests.get(id)?.abort();
}

async function receive(_event: unknown, id: string, asked: McpRequest): Promise<void> {
  const gone = new AbortController();
  openRequests.set(id, gone);
  try {
    const response = await handle(
      new Request(asked.url, {
        method: asked.method,
        headers: asked.headers.map(([...header]) => header),
        body: asked.body || null,
      }),
    );
    tellApplication('mcp:answer', id, {
      status: response.status,
      headers: [...response.headers],
    });
    await passOn(response, id, gone.signal);
  } catch (error) {
    console.error('[MCP Server] A request could not be answered:', error);
  } finally {
    openRequests.delete(id);
    tellApplication('mcp:answer-end', id);
  }
}

async function passOn({ body }: Response, id: string, gone: AbortSignal): Promise<void> {
  const reader = body?.getReader();
  if (!reader) return;
  const cancel = () => void reader.cancel();
  if (gone.aborted) cancel();
  gone.addEventListener('abort', cancel);
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return;
    for (let start = 0; start < value.length; start += LARGEST_PART) {
      tellApplication('mcp:answer-data', id, value.subarray(start, start + LARGEST_PART));
      // The window's next picture must not wait for a long answer.
      await new Promise(resolve => setTimeout(resolve));
    }
  }
}
