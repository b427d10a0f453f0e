/**
 * A library that no window needs at its start. Its modules run when somebody first uses one of its names,
 * not when they are imported.
 */
export const loadedOnUse = library => ({
  name: 'loaded-on-use',
  setup({ onResolve, onLoad }) {
    const namespace = 'loaded-on-use';
    onResolve({ filter: /./ }, ({ path, importer }) =>
      path === library && importer !== library ? { path, namespace } : undefined,
    );
    onLoad({ filter: /./, namespace }, async () => {
      const names = Object.keys(await import(library));
      const members = names.map(name => `get ${name}() { return require('${library}').${name}; }`);
      return {
        contents: `module.exports = { __esModule: true, ${members.join(', ')} };`,
        resolveDir: import.meta.dirname,
      };
    });
  },
});
