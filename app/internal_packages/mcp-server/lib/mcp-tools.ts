import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { Validators } from './tool-definition';
import { registerDraftTools } from './tools/drafts';
import { registerReadingTools } from './tools/mail-reading';
import { registerSendingTools } from './tools/sending';
import { registerThreadActionTools } from './tools/thread-actions';
import { registerTrackingTools } from './tools/tracking';

/** Gives a new session all tools, in the order in which assistants see them. */
export function registerTools(server: McpServer, z: Validators): void {
  registerReadingTools(server, z);
  registerTrackingTools(server, z);
  registerDraftTools(server, z);
  registerThreadActionTools(server, z);
  registerSendingTools(server, z);
}
