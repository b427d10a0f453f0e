import { useEffect, useRef, useState } from 'react';
import { Actions, localized, type Message } from 'quenby-exports';
import { RetinaImg, pressable } from 'quenby-component-kit';
import {
  getUnsubscribeInfo,
  performOneClickUnsubscribe,
  performWebUnsubscribe,
  type UnsubscribeInfo,
} from './unsubscribe-service';

type Progress = 'idle' | 'loading' | 'success' | 'error';

/** Above a message whose mailing list can be left. */
export function UnsubscribeHeaderContainer({ message }: { readonly message: Message }) {
  const info = getUnsubscribeInfo(message);
  // Another list starts afresh, whatever became of the last one.
  return info && <UnsubscribeHeader key={info.option.uri} message={message} {...info} />;
}
UnsubscribeHeaderContainer.displayName = 'UnsubscribeHeaderContainer';

interface UnsubscribeHeaderProps extends UnsubscribeInfo {
  readonly message: Message;
}

export function UnsubscribeHeader({ message, option, method }: UnsubscribeHeaderProps) {
  const [progress, setProgress] = useState<Progress>('idle');
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);

  const unsubscribe = async () => {
    if (method === 'one-click') {
      setProgress('loading');
      const result = await performOneClickUnsubscribe(option.uri);
      if (!result.success) console.warn(`Failed to unsubscribe: ${result.error}`);
      if (isShown.current) setProgress(result.success ? 'success' : 'error');
    } else if (method === 'mailto') {
      // The person sends it.
      Actions.composeForLinkOf(message, option.uri);
    } else {
      await performWebUnsubscribe(option.uri).catch(error =>
        console.error('Failed to open unsubscribe URL:', error),
      );
    }
  };

  return (
    <div className={`unsubscribe-header ${progress}`} role="status">
      {progress === 'idle' && (
        <a {...pressable(() => void unsubscribe())}>{localized('Unsubscribe')}</a>
      )}
      {progress === 'loading' && (
        <>
          <RetinaImg name="inline-loading-spinner.gif" mode={RetinaImg.Mode.ContentDark} />
          {localized('Unsubscribing...')}
        </>
      )}
      {progress === 'success' && localized('Unsubscribed')}
      {progress === 'error' && (
        <>
          <span className="failure">{localized('Unsubscribe failed')}</span>
          <a {...pressable(() => setProgress('idle'))}>{localized('Try again')}</a>
        </>
      )}
    </div>
  );
}
