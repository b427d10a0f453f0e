/** What Windows says of its Focus Assist: 1 lets only some notifications through, 2 only alarms. */
interface FocusAssist {
  readonly value: number;
}

export function isQuietWantedOnWindows(read: () => FocusAssist = readFocusAssist): boolean {
  try {
    const { value } = read();
    return value === 1 || value === 2;
  } catch (error) {
    console.error('Failed to check Windows Focus Assist status:', error);
    return false;
  }
}

/** Only a compiled module can ask for it. */
function readFocusAssist(): FocusAssist {
  throw new Error('readFocusAssist is not available yet');
}
