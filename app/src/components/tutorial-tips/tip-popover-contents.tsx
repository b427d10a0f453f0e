import { useEffect, useEffectEvent, type ReactNode } from 'react';
import { Actions } from '../../flux/actions';
import { localized } from '../../intl';
import { hideBackdrop, showBackdrop } from './tip-backdrop';
import { TipsStore } from './tips-store';

interface TipPopoverContentsProps {
  readonly tipKey: string;
  readonly title: string;
  /** A text may have marks such as `<strong>`. */
  readonly instructions: ReactNode;
  /** However it was closed. */
  readonly onDismissed: () => void;
}

export function TipPopoverContents(props: TipPopoverContentsProps) {
  const { tipKey, title, instructions } = props;
  const dismissed = useEffectEvent(() => props.onDismissed());
  useEffect(() => {
    showBackdrop();
    return () => {
      hideBackdrop();
      dismissed();
    };
  }, []);
  const accept = () => {
    TipsStore.seenTip(tipKey);
    Actions.closePopover();
  };
  return (
    <div className="tutorial-tip-contents">
      <h2>{title}</h2>
      {typeof instructions === 'string' ? (
        <p dangerouslySetInnerHTML={{ __html: instructions }} />
      ) : (
        <p>{instructions}</p>
      )}
      {/* A popover only gives the focus to what names its place. */}
      <button className="btn" tabIndex={0} onClick={accept}>
        {localized('Got it!')}
      </button>
    </div>
  );
}
