import { localized, type Message } from 'quenby-exports';
import { pressable } from 'quenby-component-kit';
import { useEffect, useMemo, useReducer } from 'react';
import { permanentlyEnableImages, temporarilyEnableImages } from './autoload-images-actions';
import { AutoloadImagesStore } from './autoload-images-store';

/** Above a message whose pictures do not load. */
export function AutoloadImagesHeader({ message }: { readonly message: Message }) {
  if (!useIsBlocked(message)) return <div />;
  return (
    <div className="autoload-images-header">
      <a {...pressable(() => temporarilyEnableImages(message))}>{localized('Show Images')}</a>
      <span> | </span>
      <a {...pressable(() => permanentlyEnableImages(message))}>
        {localized('Always show images from %@', message.fromContact().toString())}
      </a>
    </div>
  );
}
AutoloadImagesHeader.displayName = 'AutoloadImagesHeader';

/** A long message is only searched again when the answer can be another one. */
function useIsBlocked(message: Message): boolean {
  const [changes, countChange] = useReducer((count: number) => count + 1, 0);
  useEffect(() => AutoloadImagesStore.listen(countChange), []);
  return useMemo(() => AutoloadImagesStore.shouldBlockImagesIn(message), [message, changes]);
}
