import { remember } from '../../platform/web-files';

/** Their names, and the files themselves. */
export type TakeFiles = (names: readonly string[], files: readonly File[]) => void;

/** Some browsers do not tell that the person has changed their mind. */
const GIVEN_UP_AFTER_MS = 120_000;

/** Opens the browser's file chooser. */
export function chooseFiles(isForSeveral: boolean, take: TakeFiles): void {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', multiple: isForSeveral, hidden: true });
  input.addEventListener('change', () => {
    const files = [...(input.files ?? [])];
    input.remove();
    // Whoever asks for paths reads the files by their names.
    take(
      files.map(file => remember(file)),
      files,
    );
  });
  document.body.append(input);
  input.click();
  setTimeout(() => input.remove(), GIVEN_UP_AFTER_MS);
}
