type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>;

/** No Enter for the field in which it is pressed, but a command, such as the one that sends a draft. */
export const isCommandEnter = ({ key, ctrlKey, metaKey }: Key) =>
  key === 'Enter' && (ctrlKey || metaKey);
