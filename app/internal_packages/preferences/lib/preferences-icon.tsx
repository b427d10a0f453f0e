/*
 * Draws the icon of a tab as an inline SVG, looked up by the tab's id in a table of shapes. The
 * frame sets size, colour and line style once, and the shapes bring only their outlines. An id
 * without a drawing gets the gear.
 */
import type { ReactNode } from 'react';

interface PreferencesIconProps {
  /**
   * Has to equal a key of `drawings` to the letter, spaces and capitals included. It is the
   * untranslated id, so the drawing is the same in every language.
   */
  readonly tabId: string;
  /** In pixels. */
  readonly size?: number;
}

/** The line drawing of a tab, in the colour of the text around it. */
export function PreferencesIcon({ tabId, size = 18 }: PreferencesIconProps) {
  // Everything scales with the grid: at 18 pixels a unit is 18 / 24 = 0.75 pixels, and the lines
  // are 1.7 * 0.75 = 1.275 pixels wide. Screen readers skip the drawing, so a name has to stand
  // beside it.
  return (
    <svg
      className="tab-icon"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.7}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {drawings[tabId] ?? gear}
    </svg>
  );
}
PreferencesIcon.displayName = 'PreferencesIcon';

/** On a grid of 24 by 24. */
const drawings: Readonly<Record<string, ReactNode>> = {
  General: <path d="M3.5 6.5h17M3.5 12h17M3.5 17.5h17M9 4.5v4M16 10v4M7 15.5v4" />,
  Accounts: (
    <>
      <circle cx="12" cy="12" r="3.6" />
      <path d="M15.6 8.4v4.9a2.45 2.45 0 0 0 4.9 0V12a8.5 8.5 0 1 0-3.6 6.95" />
    </>
  ),
  'Account Groups': (
    <path d="M12 3.5 3.5 8l8.5 4.5L20.5 8zM3.5 12l8.5 4.5 8.5-4.5M3.5 16l8.5 4.5 8.5-4.5" />
  ),
  Appearance: (
    <>
      <circle cx="12" cy="12" r="8.5" />
      <path d="M12 3.5v17M12 8h7.4M12 12h8.5M12 16h7.4" />
    </>
  ),
  Shortcuts: (
    <>
      <rect x="2.5" y="5.5" width="19" height="13" rx="2" />
      <path d="M6.5 9h.01M10.2 9h.01M13.8 9h.01M17.5 9h.01M6.5 12h.01M10.2 12h.01M13.8 12h.01M17.5 12h.01M8.5 15.2h7" />
    </>
  ),
  'Mail Rules': <path d="M3.5 4.5h17L14 12.4v5.4l-4 2.2v-7.6z" />,
  Folders: (
    <path d="M3.5 17.5v-11a1.5 1.5 0 0 1 1.5-1.5h4l2.2 2.5H19A1.5 1.5 0 0 1 20.5 9v8.5A1.5 1.5 0 0 1 19 19H5a1.5 1.5 0 0 1-1.5-1.5z" />
  ),
  Signatures: <path d="M3.5 20.5h17M5.5 16.5l.9-3.7L15.3 3.9a1.9 1.9 0 0 1 2.8 2.8L9.2 15.6z" />,
  Templates: (
    <path d="M13.5 3.5H7A1.5 1.5 0 0 0 5.5 5v14A1.5 1.5 0 0 0 7 20.5h10a1.5 1.5 0 0 0 1.5-1.5V8.5zv5h5M9 10h2M9 13.5h6M9 17h6" />
  ),
  MCP: <path d="M9 3.5v4.5M15 3.5v4.5M6 8h12v3.5a6 6 0 0 1-12 0zM12 17.5v3" />,
};

/**
 * The teeth end at the outer ring: the upper one runs from 3 to 5.6, which is 12 - 6.4.
 */
const gear = (
  <>
    <circle cx="12" cy="12" r="3" />
    <path d="M12 3v2.6M12 18.4V21M3 12h2.6M18.4 12H21M5.64 5.64l1.84 1.84M16.52 16.52l1.84 1.84M5.64 18.36l1.84-1.84M16.52 7.48l1.84-1.84" />
    <circle cx="12" cy="12" r="6.4" />
  </>
);
