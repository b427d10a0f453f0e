import { createElement, Fragment, type ReactNode } from 'react';
import { isRTL, localized, translatedPieces } from '../intl';
import { withOwnDirection } from './own-direction';

/**
 * As `localized`, for texts with links, icons or the like in them. Apart from it, since the sync
 * engine also knows texts, but no views.
 */
export function localizedReactFragment(en: string, ...values: readonly ReactNode[]): ReactNode {
  if (values.length === 0) return localized(en);
  const children = translatedPieces(en).map(piece =>
    typeof piece === 'number' ? shown(values[piece]) : piece,
  );
  return createElement(Fragment, null, ...children);
}

function shown(value: ReactNode): ReactNode {
  return isRTL && typeof value === 'string' ? withOwnDirection(value) : value;
}
