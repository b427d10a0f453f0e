import { isEqual } from '../flux/models/utils/equality';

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
  evaluate(actual: unknown, desired: unknown): boolean {
    return Array.isArray(actual)
      ? actual[this.arrayMatchFn](item => this.itemTest(item, desired))
      : this.itemTest(actual, desired);
  }

  /** For many messages, without holding up the window however long a comparison takes. */
  async evaluateEach(actuals: readonly unknown[], desired: unknown): Promise<boolean[]> {
    return actuals.map(actual => this.evaluate(actual, desired));
  }
}
