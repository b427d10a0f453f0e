/** The page of a preview window. It draws one attachment, and knows nothing of the mail. */
import { createRoot } from 'react-dom/client';
import { PreviewedContent, type PreviewedFile } from '../components/previewed-content';
import { dropUnmeantPresses } from '../environment/second-press';
import { initializeLocalization, isRTL } from '../intl';
import { validLanguage } from '../platform/valid-language';
import type { PreviewChannels, PreviewSettings } from '../platform/quick-preview';

const host = window.quenbyHost!;
const { file, languages } = host.boot.loadSettings as unknown as PreviewSettings;
// Comes before `isRTL` is read and before anything is drawn, as both depend on the chosen
// language.
initializeLocalization(languages);

/**
 * The channel's name decides which details are accepted and what the promise gives; the cast is
 * unchecked at run time.
 */
const ask = <Channel extends keyof PreviewChannels>(
  channel: Channel,
  ...details: Parameters<PreviewChannels[Channel]>
) => host.invoke(channel, ...details) as ReturnType<PreviewChannels[Channel]>;

const converted: Readonly<Record<string, () => Promise<string>>> = {
  docx: () => ask('quickpreview:previewFileAsDocumentHTML'),
  md: () => ask('quickpreview:previewFileAsMarkdownHTML'),
};
/**
 * "Report.DOCX" gives "docx", a name without a dot gives the whole name in small letters, and no
 * name gives an empty text.
 */
const ending = file.filename?.split('.').at(-1)!.toLowerCase() ?? '';
const previewed: PreviewedFile = {
  file,
  // The bytes may be a view into a larger buffer; `slice` copies just them, so that `buffer` holds
  // nothing else.
  read: async () => (await ask('quickpreview:previewFileAsBuffer')).slice().buffer,
  readAsHTML: converted[ending],
  save: async (name, content) =>
    ask('quickpreview:saveFile', name, new Uint8Array(await content.arrayBuffer())),
};

document.documentElement.lang = validLanguage(languages.chosen || languages.systemLocale);
if (isRTL) document.dir = 'rtl';
const { style } = document.documentElement;
style.colorScheme = file.isDark ? 'dark' : 'light';
style.zoom = String(file.zoom);
// Closes the whole window, since the preview is all that it shows.
addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') close();
});
dropUnmeantPresses();
createRoot(document.getElementById('attachment')!).render(
  <PreviewedContent previewed={previewed} />,
);
