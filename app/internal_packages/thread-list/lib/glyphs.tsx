import type { ReactNode } from 'react';

export interface GlyphProps {
  /** In pixels. */
  readonly size?: number;
  readonly className?: string;
  /** What it tells. Without one it is only there for the eye. */
  readonly title?: string;
}

/**
 * Small line drawings in the colour of the text around them, on a grid of 16 units. Arrows have a `way`,
 * which leads to the other side where texts run from right to left.
 */
function glyph(displayName: string, drawing: ReactNode, way?: 'way-back' | 'way-on') {
  const Glyph = ({ size = 14, className, title }: GlyphProps) => (
    <svg
      width={size}
      height={size}
      viewBox="0 0 16 16"
      className={[way, className].filter(Boolean).join(' ') || undefined}
      fill="none"
      stroke="currentColor"
      strokeWidth="1.4"
      strokeLinecap="round"
      strokeLinejoin="round"
      focusable="false"
      {...(title ? { role: 'img', 'aria-label': title } : { 'aria-hidden': true })}
    >
      {title && <title>{title}</title>}
      {drawing}
    </svg>
  );
  return Object.assign(Glyph, { displayName });
}

export const PaperclipGlyph = glyph(
  'PaperclipGlyph',
  <path d="M13.6 7.4 8 13a3.4 3.4 0 0 1-4.8-4.8l5.9-5.9a2.3 2.3 0 0 1 3.2 3.2l-5.8 5.8a1.1 1.1 0 0 1-1.6-1.6l5.3-5.3" />,
);

export const CalendarGlyph = glyph(
  'CalendarGlyph',
  <>
    <rect x="2.3" y="3.2" width="11.4" height="10.6" rx="1.8" />
    <path d="M2.3 6.8h11.4M5.3 1.8v2.6M10.7 1.8v2.6" />
  </>,
);

export const ForwardGlyph = glyph(
  'ForwardGlyph',
  <path d="m9.8 2.8 4 4-4 4M13.8 6.8H6.4a4 4 0 0 0-4 4v2.4" />,
  'way-on',
);

export const ReplyGlyph = glyph(
  'ReplyGlyph',
  <path d="m6.2 2.8-4 4 4 4M2.2 6.8h7.4a4 4 0 0 1 4 4v2.4" />,
  'way-back',
);

const ChevronDown = glyph('ChevronGlyph', <path d="m4 6 4 4 4-4" />);
const ChevronRight = glyph('ChevronGlyph', <path d="m6 4 4 4-4 4" />, 'way-on');

export function ChevronGlyph({
  direction = 'down',
  ...props
}: GlyphProps & { readonly direction?: string }) {
  return direction === 'down' ? <ChevronDown {...props} /> : <ChevronRight {...props} />;
}

export const SelectAllGlyph = glyph(
  'SelectAllGlyph',
  <>
    <rect x="2.3" y="2.3" width="11.4" height="11.4" rx="2.4" />
    <path d="m5.3 8.2 2 2 3.5-4.1" />
  </>,
);

export const FilterGlyph = glyph('FilterGlyph', <path d="M2.2 3h11.6L9.4 8.3v4.1l-2.8 1.3V8.3z" />);

export const SortGlyph = glyph(
  'SortGlyph',
  <path d="M5 13V3M2.3 5.7 5 3l2.7 2.7M11 3v10M8.3 10.3 11 13l2.7-2.7" />,
);

export const OverflowGlyph = glyph(
  'OverflowGlyph',
  <g fill="currentColor" stroke="none">
    <circle cx="3.2" cy="8" r="1.25" />
    <circle cx="8" cy="8" r="1.25" />
    <circle cx="12.8" cy="8" r="1.25" />
  </g>,
);
