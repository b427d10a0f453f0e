import { Platform, localized } from 'quenby-exports';

const ASSETS = 'quenby://composer-templates/assets/';

/** Makes the folder, with a template in it that tells what templates are. */
export async function copyWelcomeTemplate(directory: string): Promise<void> {
  const { filesBridge } = Platform;
  await filesBridge.makeFolder(directory);
  for (const title of [localized('Welcome to Templates'), 'Welcome to Templates']) {
    const file = `${title}.html`;
    const answer = await fetch(Platform.resolveAssetURL(`${ASSETS}${encodeURIComponent(file)}`));
    // It is not written in every language.
    if (!answer.ok) continue;
    await filesBridge.create(`${directory}/${file}`, await answer.text());
    return;
  }
}
