import type { CSSProperties, HTMLAttributes, Ref } from 'react';

export interface FlexboxProps extends HTMLAttributes<HTMLDivElement> {
  readonly direction?: CSSProperties['flexDirection'];
  readonly inline?: boolean;
  readonly height?: CSSProperties['height'];
  readonly ref?: Ref<HTMLDivElement>;
}

/** A row or a column, as high as what surrounds it unless told otherwise. */
export function Flexbox({ direction, inline, height = '100%', style, ...others }: FlexboxProps) {
  return (
    <div
      {...others}
      style={{
        flexDirection: direction,
        position: 'relative',
        display: 'flex',
        height,
        ...style,
        ...(inline && { display: 'inline-flex' }),
      }}
    />
  );
}
Flexbox.displayName = 'Flexbox';
