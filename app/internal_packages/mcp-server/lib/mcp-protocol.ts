/**
 * The libraries that speak the protocol. They are large, and most people never need them: the build
 * makes a script of this file that is loaded when the server starts.
 */
import { z } from 'zod';

// The page's policy allows no code that is made at run time.
z.config({ jitless: true });

export { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
export { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js';
export { isInitializeRequest } from '@modelcontextprotocol/sdk/types.js';
export { CfWorkerJsonSchemaValidator } from '@modelcontextprotocol/sdk/validation/cfworker';
export { z };
