/** Turns a parsed search into a condition over the local database. Searching is still to come. */
export class LocalSearchQueryBackend {
  constructor(private readonly modelName: string) {}

  compile(_searchTree: unknown): string {
    throw new Error(`LocalSearchQueryBackend::compile - ${this.modelName} cannot be searched yet`);
  }
}
