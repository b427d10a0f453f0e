/** A rule in the words of the server. */
export interface CompiledRule {
  readonly name: string;
  readonly test: string;
  readonly commands: readonly string[];
  /** The extensions that these words need. */
  readonly requires: ReadonlySet<string>;
}
