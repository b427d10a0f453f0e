import { isEqual } from '../flux/models/utils/equality';

/** Comes later where nobody knows how long the comparison takes. */
export type Verdict = boolean | Promise<boolean>;

/** A way to compare what is there with what the person has entered. */
export class Comparator {
  /** For values that are chosen, not typed. */
  static readonly Default = new Comparator('Default', (actual, desired) =>
    isEqual(actual, desired),
  );

  constructor(
    readonly name: string,
    private readonly itemTest: (actual: unknown, desired: unknown) => boolean,
    /** Of a list, whether one item has to pass or all. */
    readonly arrayMatchFn: 'some' | 'every' = 'some',
  ) {}

  /** `actual` may be a list. */
  evaluate(actual: unknown, desired: unknown): Verdict {
    return Array.isArray(actual)
      ? actual[this.arrayMatchFn](item => this.itemTest(item, desired))
      : this.itemTest(actual, desired);
  }
}
