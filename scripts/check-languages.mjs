/**
 * Compares the texts in the sources with the language files in `app/lang`.
 *
 *   node scripts/check-languages.mjs             what each language lacks, and what nobody needs
 *   node scripts/check-languages.mjs de          the texts that German lacks, as a JSON list
 *   node scripts/check-languages.mjs --add FILE  takes over translations from a table in JSON:
 *                                                {"Inbox": {"de": "Posteingang", "fr": …}, …}
 *
 * A text is found where it is given to `localized` or `localizedReactFragment`, and in every
 * constant whose name ends in `_TEXTS`, for those that reach them by way of a variable.
 *
 * "Archive [folder]" is the text "Archive" with a remark for translators, which nobody else sees: the
 * plain "Archive" is a verb, and most languages have another word for that.
 */
import { readFile, readdir, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parse } from 'acorn';
import { simple as walk } from 'acorn-walk';
import { transform } from 'esbuild';
import { root } from './project.mjs';

const languageFolder = join(root, 'app', 'lang');
const sourceFolders = ['app', 'host', 'service'];
/** What every text is translated into; the others hold what everybody meets. */
const complete =
  'en de es es_419 fr ko pl ja zh-CN zh-TW pt pt-BR gl tr ru cs uk hu ar fa he'.split(' ');
const shown = 5;

/**
 * Prints what is wrong. False when a whole language lacks a text, when no code needs one any more, and
 * when a translation would lose or repeat one of its values.
 */
export async function checkLanguages() {
  const texts = await textsInSources();
  const languages = await readLanguages();
  let isSound = true;
  for (const [code, translations] of languages) {
    const known = Object.keys(translations);
    const missing = texts.filter(text => !Object.hasOwn(translations, text));
    if (complete.includes(code)) isSound = isEmpty(code, 'lacks', missing) && isSound;
    const needless = known.filter(text => !texts.includes(text));
    isSound = isEmpty(code, 'no longer needs', needless) && isSound;
    for (const text of known.filter(key => !haveSameValues(key, translations[key]))) {
      isSound = false;
      console.error(`${code}: "${translations[text]}" has other placeholders than "${text}"`);
    }
  }
  return isSound;
}

function isEmpty(code, what, texts) {
  if (texts.length === 0) return true;
  const examples = texts.slice(0, shown).map(text => JSON.stringify(text));
  const rest = texts.length > shown ? ` and ${texts.length - shown} more` : '';
  console.error(`${code} ${what} ${examples.join(', ')}${rest}`);
  return false;
}

/** In the order in which `localized` fills them. */
function haveSameValues(one, other) {
  return valuesOf(one) === valuesOf(other);
}

function valuesOf(text) {
  const placeholders = text.match(/%(\d+\$)?@/g) ?? [];
  const isPositional = text.includes('%1$@');
  const places = placeholders.map((placeholder, index) =>
    isPositional ? placeholder : placeholder === '%@' ? `%${index + 1}$@` : `stray ${placeholder}`,
  );
  return places.sort().join();
}

async function readLanguages() {
  const names = (await readdir(languageFolder)).filter(name => extname(name) === '.json').sort();
  const read = name => readFile(join(languageFolder, name), 'utf8').then(JSON.parse);
  return Promise.all(names.map(async name => [basename(name, '.json'), await read(name)]));
}

/** As keys of the language files, which name the product as it was called before. */
async function textsInSources() {
  const files = (await Promise.all(sourceFolders.map(sourcesIn))).flat();
  const texts = await Promise.all(files.map(textsIn));
  return [...new Set(texts.flat().map(formerName))].sort();
}

const formerName = text => text.replaceAll('Quenby', 'Pellamy').replaceAll('quenby', 'pellamy');

async function sourcesIn(folder) {
  const files = await readdir(join(root, folder), { recursive: true });
  return files
    .filter(file => /\.tsx?$/.test(file) && !/(\.test\.tsx?|\.d\.ts)$/.test(file))
    .map(file => join(root, folder, file));
}

async function textsIn(file) {
  const source = await readFile(file, 'utf8');
  if (!/localized|_TEXTS\b/.test(source)) return [];
  const { code } = await transform(source, { loader: extname(file).slice(1), target: 'es2022' });
  const found = [];
  walk(parse(code, { ecmaVersion: 'latest', sourceType: 'module' }), {
    CallExpression({ callee, arguments: [text] }) {
      const name = callee.name ?? callee.property?.name;
      if (name === 'localized' || name === 'localizedReactFragment')
        found.push(...wordingsOf(text));
    },
    VariableDeclarator({ id, init }) {
      if (id.name?.endsWith('_TEXTS')) found.push(...wordingsOf(init));
    },
  });
  return found;
}

/** Every text that an expression can come to. */
function wordingsOf(node) {
  switch (node?.type) {
    case 'Literal':
      return typeof node.value === 'string' ? [node.value] : [];
    case 'TemplateLiteral':
      return node.expressions.length === 0 ? [node.quasis[0].value.cooked] : [];
    case 'ConditionalExpression':
      return [node.consequent, node.alternate].flatMap(wordingsOf);
    case 'LogicalExpression':
      return [node.left, node.right].flatMap(wordingsOf);
    case 'BinaryExpression':
      return wordingsOf(node.left).flatMap(left =>
        wordingsOf(node.right).map(right => left + right),
      );
    case 'ArrayExpression':
      return node.elements.flatMap(wordingsOf);
    case 'ObjectExpression':
      return node.properties.flatMap(property => wordingsOf(property.value));
    default:
      return [];
  }
}

async function add(tableFile) {
  const table = JSON.parse(await readFile(tableFile, 'utf8'));
  const languages = new Map(await readLanguages());
  for (const [text, translations] of Object.entries(table)) {
    const en = text.replace(/ \[[a-z ]+\]$/, '');
    for (const [code, translation] of Object.entries({ en, ...translations })) {
      if (!languages.has(code)) languages.set(code, {});
      languages.get(code)[formerName(text)] = translation;
    }
  }
  for (const [code, translations] of languages) {
    const sorted = Object.entries(translations).sort(([one], [other]) => (one < other ? -1 : 1));
    const content = `${JSON.stringify(Object.fromEntries(sorted), null, 2)}\n`;
    await writeFile(join(languageFolder, `${code}.json`), content);
  }
}

async function missingIn(code) {
  const translations = new Map(await readLanguages()).get(code) ?? {};
  return (await textsInSources()).filter(text => !Object.hasOwn(translations, text));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [first, second] = process.argv.slice(2);
  if (first === '--add') await add(second);
  else if (first) console.log(JSON.stringify(await missingIn(first), null, 2));
  else process.exitCode = (await checkLanguages()) ? 0 : 1;
}
