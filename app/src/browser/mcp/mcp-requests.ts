/*
 * Connects the pages' MCP messages to one listener and one token keeper, both made here and shared
 * by the handlers. A page starts the listener for its own window, and its later answers go back to
 * the same listener by request id.
 */
import type { Application } from '../application';
import type { ClientPages } from '../client-pages';
import { addToProgram } from './assistant-programs';
import { McpListener } from './listener';
import { McpTokenKeeper } from './token-keeper';

/** Does for the MCP server's page what a page cannot: listening, secrets, other programs' settings. */
export function answerMcpRequests(
  pages: ClientPages,
  { configPersistenceManager, host }: Application,
): void {
  const keeper = new McpTokenKeeper(configPersistenceManager, host.secrets);
  // Passed on as a function, so that the listener asks the keeper anew for each request and a
  // replacement counts from the next one.
  const token = async () => (await keeper.read()).token;
  const listener = new McpListener(token);

  pages.answer('mcp:listen', (window, port) => listener.listen(window, port));
  pages.answer('mcp:stop', () => listener.stop());
  pages.hear('mcp:answer', (_window, ...args) => listener.answer(...args));
  pages.hear('mcp:answer-data', (_window, ...args) => listener.answerData(...args));
  pages.hear('mcp:answer-end', (_window, id) => listener.answerEnd(id));

  pages.answer('mcp:token', () => keeper.read());
  pages.answer('mcp:replace-token', (_window, replacement) => keeper.replace(replacement));
  pages.answer('mcp:add-to-program', async (_window, program, port) =>
    addToProgram(program, { url: `http://127.0.0.1:${port}/mcp`, token: await token() }),
  );
}
