import type { AssistantProgram } from '../../platform/mcp-listener';
import { addToClaudeCode } from './claude-code';
import { addToClaudeDesktop, addToCodex } from './program-settings';

/** How assistants reach us. */
export interface McpAccess {
  readonly url: string;
  readonly token: string;
}

const ways: Readonly<Record<AssistantProgram, (access: McpAccess) => Promise<boolean>>> = {
  'claude-desktop': addToClaudeDesktop,
  codex: addToCodex,
  'claude-code': addToClaudeCode,
};

/**
 * Tells another program of this person's how to reach us. No failure's words contain the token.
 *
 * @returns false when the program is not there
 */
export async function addToProgram(program: AssistantProgram, access: McpAccess): Promise<boolean> {
  try {
    return await ways[program](access);
  } catch (error) {
    // The cause stays out: a command that failed is quoted there with all its arguments.
    throw new Error((error as Error).message.replaceAll(access.token, '…'));
  }
}
