export interface AutolinkOptions {
  /** In moments when nothing else is to do. */
  readonly async: boolean;
  /** Also takes digits in a row for a telephone number. */
  readonly telAggressiveMatch: boolean;
}

/** Makes links of the addresses in a text. Nobody does that yet. */
export function Autolink(_root: Element, _options: AutolinkOptions): void {}
