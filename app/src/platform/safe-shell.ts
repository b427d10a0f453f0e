/** What opens things outside of the client. */
export interface OpeningShell {
  openExternal(url: string, options?: { readonly activate?: boolean }): Promise<void>;
  /** Resolves with empty text, or with why not. */
  openPath(path: string): Promise<string>;
}

/** The same, but its failures tell who had asked, and none goes unnoticed. */
export function safeShell(shell: OpeningShell): OpeningShell {
  return {
    async openExternal(url, options) {
      const callers = callersOfShell();
      try {
        await shell.openExternal(url, options);
      } catch (error) {
        if (error instanceof Error && !error.stack) {
          error.stack = `${error.name || 'Error'}: ${error.message}\n${callers}`;
        }
        throw error;
      }
    },
    async openPath(path) {
      const failure = await shell.openPath(path);
      if (failure) console.error(`could not open "${path}": ${failure}`);
      return failure;
    },
  };
}

/** To be asked while they still wait: afterwards nobody knows them. */
function callersOfShell(): string {
  const [, ...frames] = new Error().stack!.split('\n');
  return frames.join('\n');
}
