/*
 * Shows the toolbar buttons for moving and labelling, and binds the same handlers to keyboard
 * commands. The items must belong to one account, which decides whether labels are offered at all.
 * A handler opens its popover below the matching button, with the items and account of the latest
 * render.
 */
import { KeyCommandsRegion, RetinaImg, RovingTabIndexToolbar } from 'quenby-component-kit';
import { AccountStore, Actions, localized, useTopSheetCheck, type Thread } from 'quenby-exports';
import { useRef, type ComponentType, type Ref } from 'react';
import { LabelPickerPopover } from './label-picker-popover';
import { MovePickerPopover } from './move-picker-popover';
import type { PickerProps } from './picker-menu';

/** Lets conversations be filed: all of one account, since folders and labels are the account's. */
export function MovePicker({ items }: { readonly items: readonly Thread[] }) {
  const isOnTop = useTopSheetCheck();
  const moveButton = useRef<HTMLButtonElement>(null);
  const labelButton = useRef<HTMLButtonElement>(null);
  // Without a common account there is nothing to file into, so an empty span is rendered. The
  // hooks stand above this return because they must run on each render.
  const account = AccountStore.accountForItems(items);
  if (!account) return <span />;

  // Returns a handler for one popover and its button. The position is measured when it runs, since
  // a key may trigger it as well as a click. The label button exists whenever its handler is
  // bound, as both depend on usesLabels.
  const open = (Popover: ComponentType<PickerProps>, button: typeof moveButton) => () => {
    // The commands are global, so they can arrive with nothing selected or while another sheet
    // covers this one.
    if (items.length === 0 || !isOnTop()) return;
    Actions.openPopover(<Popover threads={items} account={account} />, {
      originRect: button.current!.getBoundingClientRect(),
      direction: 'down',
    });
  };
  const openMovePicker = open(MovePickerPopover, moveButton);
  const openLabelPicker = open(LabelPickerPopover, labelButton);
  const usesLabels = account.usesLabels();
  // Spreading false adds nothing, so accounts without labels do not get the label command.
  const commands = {
    'core:change-folders': openMovePicker,
    // What other programs call it, whose keys some people know.
    'core:change-category': openMovePicker,
    ...(usesLabels && { 'core:change-labels': openLabelPicker }),
  };
  return (
    <KeyCommandsRegion style={{ order: -103, display: 'flex' }} globalHandlers={commands}>
      <RovingTabIndexToolbar label={localized('Category Actions')} className="button-group">
        <ToolbarButton
          ref={moveButton}
          title={localized('Move to Folder')}
          image="toolbar-movetofolder.png"
          onClick={openMovePicker}
        />
        {usesLabels && (
          <ToolbarButton
            ref={labelButton}
            title={localized('Apply Label')}
            image="toolbar-tag.png"
            onClick={openLabelPicker}
          />
        )}
      </RovingTabIndexToolbar>
    </KeyCommandsRegion>
  );
}
MovePicker.displayName = 'MovePicker';
MovePicker.containerRequired = false;

interface ToolbarButtonProps {
  readonly title: string;
  readonly image: string;
  readonly onClick: () => void;
  readonly ref: Ref<HTMLButtonElement>;
}

/**
 * The ref goes to the button element itself, whose rectangle open measures. With tabIndex -1 a
 * button is no tab stop of its own; that is left to the toolbar around it.
 */
function ToolbarButton({ title, image, onClick, ref }: ToolbarButtonProps) {
  return (
    <button
      ref={ref}
      className="btn btn-toolbar"
      tabIndex={-1}
      title={title}
      aria-label={title}
      onClick={onClick}
    >
      <RetinaImg name={image} mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}
