import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { AlreadyRunning } from '../../../host/single-instance';
import { createDesktopHost } from '../../../host/host';
import { Application } from './application';
import { readBuildManifest } from './build-manifest';
import { setupConfigDir } from './config-directory';
import { CONTENT_SECURITY_POLICY } from './content-security-policy';
import { parseCommandLine, withPathsIn } from './launch-options';
import { hardenProcess } from './process-hardening';

/** The built program lies in its own resource directory. */
const resourcePath = dirname(fileURLToPath(import.meta.url));

async function start() {
  hardenProcess();
  const manifest = readBuildManifest(resourcePath);
  const read = (argv: readonly string[], workingDirectory: string) =>
    withPathsIn(parseCommandLine(argv, resourcePath, manifest), workingDirectory);
  const given = read(process.argv, process.cwd());
  const options = { ...given, configDirPath: setupConfigDir(given) };

  const host = createDesktopHost({
    configDirPath: options.configDirPath,
    resourcePath,
    isDeveloperBuild: manifest.isDeveloperBuild,
    singleInstance: !options.devMode,
    contentSecurityPolicy: CONTENT_SECURITY_POLICY,
    bootFacts: () => ({}),
    log: (message, error) => console.error(message, ...(error ? [error] : [])),
  });
  const application = new Application(host);
  host.on('second-instance', (argv, workingDirectory) =>
    application.handleLaunchOptions(read(argv, workingDirectory)),
  );
  await host.start();
  await application.start(options);
  console.log(`App load time: ${Math.round(performance.now())}ms`);
}

start().catch(error => {
  const isRunning = error instanceof AlreadyRunning;
  console.error(
    isRunning ? 'Exiting because another instance of the app is already running.' : error,
  );
  process.exit(1);
});
