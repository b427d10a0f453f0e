import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

const globalModule = (name: string) =>
  fileURLToPath(new URL(`./app/src/global/${name}.ts`, import.meta.url));

export default defineConfig({
  resolve: {
    alias: Object.fromEntries(
      ['quenby-exports', 'quenby-component-kit', 'quenby-observables', 'quenby-store'].map(name => [
        name,
        globalModule(name),
      ]),
    ),
  },
  test: {
    include: ['{app,host,engine,service,testing}/**/*.test.{ts,tsx}'],
    setupFiles: ['testing/patience.ts'],
    // Newer versions of Node.js have a storage of their own, which would take the place of that of the tests' pages.
    execArgv: 'localStorage' in globalThis ? ['--no-experimental-webstorage'] : [],
    expect: { poll: { timeout: 10_000 } },
    // Far more than any needs by itself: what is waited for has limits of its own, and a file that fails
    // because others are at work beside it is run again as a whole.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // Windows, engines and mail servers are processes of their own, but most files wait for half of their time.
    maxWorkers: Math.max(4, Math.floor(availableParallelism() * 0.75)),
  },
});
