import { RetinaImg, pressable, useStores } from 'quenby-component-kit';
import { DoubleClicks, Platform, localized } from 'quenby-exports';
import type { CSSProperties, MouseEvent, SyntheticEvent } from 'react';
import EmailFrameStylesStore from './email-frame-styles-store';

export interface SubjectLineIconsProps {
  /** Whether there is more than one message. */
  readonly canCollapse: boolean;
  readonly hasCollapsedItems: boolean;
  readonly onToggleAllExpanded: () => void;
  readonly onPrint: () => void;
  readonly onPopIn: () => void;
  readonly onPopOut: () => void;
}

const prints = new DoubleClicks();

/** What can be done with the whole conversation, beside its subject. */
export function SubjectLineIcons(props: SubjectLineIconsProps) {
  const { canCollapse, hasCollapsedItems, onToggleAllExpanded, onPrint, onPopIn, onPopOut } = props;
  return (
    <div className="message-icons-wrap">
      {canCollapse && (
        <SubjectLineIcon
          label={hasCollapsedItems ? localized('Expand All') : localized('Collapse All')}
          image={hasCollapsedItems ? 'expand.png' : 'collapse.png'}
          onPress={onToggleAllExpanded}
        />
      )}
      <SubjectLineIcon
        label={localized('Print Thread')}
        image="print.png"
        onPress={event => {
          // Another one would open another window.
          if (!prints.firstHalfOf(event as MouseEvent)) onPrint();
        }}
      />
      <EmailRenderModeToggle />
      {AppEnv.isThreadWindow() && (
        <SubjectLineIcon
          label={localized('Pop thread in')}
          image="thread-popin.png"
          onPress={onPopIn}
        />
      )}
      {!AppEnv.isThreadWindow() && !Platform.isBrowser() && (
        <SubjectLineIcon
          label={localized('Popout thread')}
          image="thread-popout.png"
          onPress={onPopOut}
        />
      )}
    </div>
  );
}
SubjectLineIcons.displayName = 'SubjectLineIcons';

/** Turns messages light or dark, whatever the window around them looks like. */
function EmailRenderModeToggle() {
  const isDark = useStores([EmailFrameStylesStore], () => EmailFrameStylesStore.isDarkView());
  return (
    <SubjectLineIcon
      label={
        isDark
          ? localized('Switch email view to light mode')
          : localized('Switch email view to dark mode')
      }
      image={isDark ? 'toolbar-bulb-on.png' : 'toolbar-bulb-off.png'}
      style={{ width: 16, height: 16 }}
      onPress={() => AppEnv.config.set('core.reading.emailRenderMode', isDark ? 'light' : 'dark')}
    />
  );
}

interface SubjectLineIconProps {
  readonly label: string;
  readonly image: string;
  readonly style?: CSSProperties;
  readonly onPress: (event: SyntheticEvent) => void;
}

function SubjectLineIcon({ label, image, style, onPress }: SubjectLineIconProps) {
  return (
    <div title={label} aria-label={label} {...pressable(onPress)}>
      <RetinaImg name={image} style={style} mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
    </div>
  );
}
