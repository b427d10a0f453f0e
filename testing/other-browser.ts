/** A browser that is not made of Chromium, in a window of its own. */
export interface OtherBrowser {
  /** The screen that its window is on. */
  readonly display: string;
  close(): Promise<void>;
  goTo(url: string): Promise<void>;
  goBack(): Promise<void>;
  /** Runs a function in the page, or in the frame that was entered. */
  evaluate<Result, Values extends readonly unknown[]>(
    work: (...values: Values) => Result,
    ...args: Values
  ): Promise<Awaited<Result>>;
  /** Waits for an element in sight, with the text in it. */
  find(selector: string, text?: string): Promise<unknown>;
  click(selector: string, text?: string): Promise<void>;
  /** Presses the keys one after the other, wherever the focus is. */
  type(keys: string): Promise<void>;
  /** Works in the document of a frame. */
  inFrame<Result>(selector: string, work: () => Promise<Result>): Promise<Result>;
  /** One for each tab. */
  tabs(): Promise<readonly string[]>;
}

/** The keys that are no letters, as drivers know them. */
export const KEYS = { tab: '\uE004', enter: '\uE007', escape: '\uE00C' } as const;
