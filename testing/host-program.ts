/**
 * A program with one window, for tests that end it from outside or let it start itself again:
 * `node host-program.mjs <configuration directory> <resources> [again]`
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createDesktopHost } from '../host/host';

const [configDirPath, resourcePath, isSecondRun] = process.argv.slice(2) as [
  string,
  string,
  string?,
];
const host = createDesktopHost({
  configDirPath,
  resourcePath,
  isDeveloperBuild: false,
  singleInstance: true,
  contentSecurityPolicy: "script-src 'self'",
  bootFacts: () => ({}),
  log: (message, error) => console.error(message, error),
});
host.serve('/', () => ({ contentType: 'text/html', body: '<title>Window</title>' }), 'public');

await host.start();
host.createWindow({ width: 300, height: 200, windowKey: 'only', loadSettings: {} }).show();
if (isSecondRun) {
  writeFileSync(join(configDirPath, 'second-run'), String(process.pid));
  host.quit();
}
process.on('SIGUSR2', () => {
  host.relaunch([configDirPath, resourcePath, 'again']);
  host.quit();
});
console.log('ready');
