import { flatMarkup } from './flat-markup';
import { withoutForeignRules, withPlainElements } from './reopened-elements';
import { withoutWatchfulElements } from './watchful-elements';

/** A stranger's HTML as the browser's parser is done with it in time, whatever stands in it. */
export function quickMarkup(html: string): string {
  return withPlainElements(withoutForeignRules(withoutWatchfulElements(flatMarkup(html))));
}
