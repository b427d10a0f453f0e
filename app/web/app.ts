/** The browser build's entry: the client as one web page. */
export async function boot() {
  document.getElementById('status')!.textContent = 'Your mail cannot be read here yet.';
  // Its modules expect their environment to be there.
  if (globalThis.AppEnv === undefined) return;
  await import('quenby-exports');
  await import('quenby-component-kit');
  await import('../src/packages/built-in-packages');
}

void boot();
