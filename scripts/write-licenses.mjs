/** Writes the page on which the program names all whose work it contains, with their licences. */
import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { EMOJI_LICENSE } from './copy-emoji.mjs';
import { root } from './project.mjs';

/** Only the build uses these packages, but it copies files of theirs into the program. */
const sourcesOfFiles = [
  '@expo-google-fonts/inter',
  '@fontsource-variable/inter',
  '@fontsource-variable/manrope',
  'lucide-static',
  'pdfjs-dist',
];

export async function writeLicenses(staticFolder) {
  const { packages } = JSON.parse(await readFile(join(root, 'package-lock.json'), 'utf8'));
  const shipped = Object.keys(packages).filter(
    path =>
      path !== '' &&
      (!packages[path].dev || sourcesOfFiles.includes(path.replace('node_modules/', ''))),
  );
  const works = (await Promise.all(shipped.map(licensedWork))).filter(Boolean);
  works.push({ name: 'Emoji pictures', license: 'CC-BY-4.0', text: EMOJI_LICENSE });
  works.push(...(await providerTables()), await githubMark(), await dictionaries());
  works.sort((a, b) => a.name.localeCompare(b.name));
  await writeFile(join(staticFolder, 'all_licenses.html'), page(works));
}

/** In which account setup looks up servers. */
async function providerTables() {
  const folder = join(root, 'app', 'src', 'services', 'server-settings', 'data');
  const text = await readFile(join(folder, 'mailcore-provider-settings.LICENSE.txt'), 'utf8');
  const facts = 'Hosts, ports and user names from files under https://mozilla.org/MPL/2.0/';
  return [
    { name: 'Mail providers of MailCore 2', license: 'BSD-3-Clause', text },
    { name: "Mail providers of Mozilla's ISP database", license: 'MPL-2.0', text: facts },
  ];
}

async function githubMark() {
  const folder = join(root, 'app', 'internal_packages', 'github-contact-card', 'assets');
  const text = await readFile(join(folder, 'LICENSE.txt'), 'utf8');
  return { name: "GitHub's mark of Octicons", license: 'MIT', text };
}

async function dictionaries() {
  const text = await readFile(join(root, 'app', 'dictionaries', 'LICENSE.txt'), 'utf8');
  return { name: 'English dictionaries of SCOWL', license: '(MIT AND BSD)', text };
}

/** Null for a package that this system does without. */
async function licensedWork(path) {
  const folder = join(root, path);
  const files = await readdir(folder).catch(() => null);
  if (!files) return null;
  const { name, version, license, author } = JSON.parse(
    await readFile(join(folder, 'package.json'), 'utf8'),
  );
  const texts = files.filter(file => /^(licen[cs]e|copying|notice)/i.test(file)).sort();
  const contents = await Promise.all(texts.map(file => readFile(join(folder, file), 'utf8')));
  return {
    name: `${name} ${version}`,
    license: license?.type ?? license ?? '',
    // Some packages only name their licence.
    text:
      contents.join('\n\n') || `Copyright ${author?.name ?? author ?? `the authors of ${name}`}`,
  };
}

const escaped = text =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

const page = works => `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <title>Licenses</title>
  <style>
    body { max-width: 46rem; margin: 2rem auto; padding: 0 1rem; font: 15px/1.5 sans-serif; }
    summary { padding: 0.2rem 0; cursor: pointer; }
    pre { white-space: pre-wrap; }
  </style>
  <h1>Licenses</h1>
  <p>Quenby contains the work of many others. These are their licenses.</p>
${works
  .map(
    ({ name, license, text }) =>
      `<details><summary>${escaped(`${name} (${license})`)}</summary><pre>${escaped(text)}</pre></details>`,
  )
  .join('\n')}
</html>
`;
