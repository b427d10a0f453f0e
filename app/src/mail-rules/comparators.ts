import { localized } from '../intl';
import { Comparator, type Verdict } from './comparator';
import { matchesExpression } from './expression-matcher';

/** In lower case; an empty text is like no other. */
const comparesTexts =
  (test: (actual: string, desired: string) => boolean) => (actual: unknown, desired: unknown) =>
    Boolean(actual && desired) && test(String(actual).toLowerCase(), String(desired).toLowerCase());

const contains = comparesTexts((actual, desired) => actual.includes(desired));
const equals = comparesTexts((actual, desired) => actual === desired);

/** The expression is the person's own, and can take for ever on a text that somebody sends them. */
class ExpressionComparator extends Comparator {
  override evaluate(actual: unknown, desired: unknown): Verdict {
    const texts = [actual].flat().filter(text => text) as string[];
    return Boolean(desired) && texts.length > 0 && matchesExpression(desired as string, texts);
  }
}

/** By the type of the template that offers them; the first is chosen for new conditions. */
export const Comparators: Readonly<Record<string, Readonly<Record<string, Comparator>>>> = {
  String: {
    contains: new Comparator(localized('contains'), contains),
    doesNotContain: new Comparator(
      localized('does not contain'),
      (actual, desired) => Boolean(desired) && !contains(actual, desired),
      'every',
    ),
    beginsWith: new Comparator(
      localized('begins with'),
      comparesTexts((actual, desired) => actual.startsWith(desired)),
    ),
    endsWith: new Comparator(
      localized('ends with'),
      comparesTexts((actual, desired) => actual.endsWith(desired)),
    ),
    equals: new Comparator(localized('equals'), (actual, desired) =>
      actual && desired ? equals(actual, desired) : actual === desired,
    ),
    matchesExpression: new ExpressionComparator(localized('matches expression'), () => false),
    exists: new Comparator(localized('is present'), actual => Boolean(actual)),
  },
};
