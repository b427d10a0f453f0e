import { RemoteContentPolicy, localized, type Message } from 'quenby-exports';
import { pressable } from 'quenby-component-kit';
import { permanentlyEnableImages, temporarilyEnableImages } from './autoload-images-actions';

interface AutoloadImagesHeaderProps {
  readonly message: Message;
  /** What is shown of it, which tells whether something has been blocked. */
  readonly processedBody: string | null;
}

/** Above a message whose pictures do not load. */
export function AutoloadImagesHeader({ message, processedBody }: AutoloadImagesHeaderProps) {
  if (!RemoteContentPolicy.isRemoteContentBlocked(processedBody)) return <div />;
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
