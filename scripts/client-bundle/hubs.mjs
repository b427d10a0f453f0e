/**
 * Packages import shared things by name from a hub. Its file lists them as plain exports, which is
 * what the type checker and the tests see. In the window's bundle the same list becomes a table that
 * loads each module when its name is first read.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** What the headings in the lists say about the names below them. */
const REGISTERED = '[registered by name]';
const LOADED_AT_START = '[loaded at start]';

export const hubs = globalModules => ({
  name: 'hubs',
  setup(build) {
    build.onResolve({ filter: /^quenby-(exports|component-kit)$/ }, ({ path }) => ({
      path,
      namespace: 'hub',
    }));
    build.onLoad({ filter: /./, namespace: 'hub' }, async ({ path: hubName }) => ({
      contents: lazyHub(hubName, await readFile(join(globalModules, `${hubName}.ts`), 'utf8')),
      resolveDir: globalModules,
      loader: 'js',
    }));
  },
});

/** A CommonJS module, so that importing a name from it reads nothing yet. */
export function lazyHub(hubName, list) {
  const entries = entriesOf(list);
  const atStart = entries.filter(entry => entry.heading.includes(LOADED_AT_START));
  const registrations = entries.map(({ name, load, heading }) => {
    const form = heading.includes(REGISTERED) ? 'lazyLoadAndRegister' : 'lazyLoad';
    return `hub.${form}('${name}', () => ${load});`;
  });
  return [
    `const { LazyHub } = require('./lazy-hub');`,
    `const hub = new LazyHub('${hubName}');`,
    ...registrations,
    ...(atStart.length > 0
      ? [`hub.loadBehindBoot(${JSON.stringify(atStart.map(entry => entry.name))});`]
      : []),
    ...(hubName === 'quenby-component-kit'
      ? ['if (AppEnv.isMainWindow()) hub.loadWhenIdle();']
      : []),
    'module.exports = hub.exports;',
  ].join('\n');
}

const STATEMENT = /^\/\/ (.*)$|^export (?:\* as (\w+)|\{([^}]*)\}) from '([^']+)';/gm;

/** Every exported name with how it is loaded and the heading that it stands below. */
function entriesOf(list) {
  const entries = [];
  let heading = '';
  for (const [, comment, namespace, names, path] of list.matchAll(STATEMENT)) {
    if (comment !== undefined) heading = comment;
    else if (namespace) entries.push({ name: namespace, load: `require('${path}')`, heading });
    else {
      for (const [name, member] of exportedNames(names)) {
        // A library of the old kind is its own default export.
        const load = `require('${path}')${member === 'default' ? '' : `.${member}`}`;
        entries.push({ name, load, heading });
      }
    }
  }
  return entries;
}

/** `A, B as C, type D` as what other modules see and what the module itself calls it. */
function exportedNames(names) {
  return names
    .split(',')
    .map(name => name.trim())
    .filter(name => name && !name.startsWith('type '))
    .map(name => name.split(' as '))
    .map(([member, name = member]) => [name, member]);
}
