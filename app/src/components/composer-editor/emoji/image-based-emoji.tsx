import { getEmojiImagePath } from './emoji-names';

/** An emoji of our own pictures, which look the same everywhere. */
export function ImageBasedEmoji({ name }: { readonly name: string }) {
  return (
    <img
      alt={name}
      draggable={false}
      src={getEmojiImagePath(name)}
      width={16}
      height={16}
      style={{ marginTop: -4, marginRight: 3 }}
    />
  );
}
