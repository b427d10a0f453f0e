/** Their names, and the files themselves; null when the person chose none. */
export type TakeFiles = (names: readonly string[] | null, files?: readonly File[]) => void;

/** Some browsers do not tell that the person has changed their mind. */
const GIVEN_UP_AFTER_MS = 120_000;

/** Opens the browser's file chooser. */
export function chooseFiles(isForSeveral: boolean, take: TakeFiles): void {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', multiple: isForSeveral, hidden: true });
  input.addEventListener('change', () => {
    const files = [...(input.files ?? [])];
    input.remove();
    if (files.length === 0) take(null);
    else
      take(
        files.map(({ name }) => name),
        files,
      );
  });
  document.body.append(input);
  input.click();
  setTimeout(() => input.remove(), GIVEN_UP_AFTER_MS);
}
