type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>;

/** No Enter for the field in which it is pressed, but a command, such as the one that sends a draft. */
export const isCommandEnter = ({ key, ctrlKey, metaKey }: Key) =>
  key === 'Enter' && (ctrlKey || metaKey);

/**
 * Nothing for a list or a small field, but for the window: Ctrl+W closes it. AltGr is Ctrl with Alt on some
 * systems, and writes.
 */
export const isCommandKey = (event: Key & Pick<KeyboardEvent, 'getModifierState'>) =>
  isCommandEnter(event) ||
  (event.key.length === 1 &&
    (event.ctrlKey || event.metaKey) &&
    !event.getModifierState('AltGraph'));
