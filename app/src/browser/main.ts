import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktopHost } from '../../../host/host';
import { AlreadyRunning } from '../../../host/single-instance';
import { ErrorLogger } from '../environment/error-logger';
import { localized } from '../intl';
import { isWindows } from '../platform/current-platform';
import { Application } from './application';
import { readBuildManifest } from './build-manifest';
import { setupConfigDir } from './config-directory';
import { CONTENT_SECURITY_POLICY } from './content-security-policy';
import { desktopName } from './desktop/package-description';
import { parseCommandLine, withPathsIn } from './launch-options';
import { hardenProcess } from './process-hardening';
import { storedService } from './stored-service';
import { handleInstallerEvent } from './updates/installer-events';

/** The built program lies in its own resource directory. */
const resourcePath = dirname(fileURLToPath(import.meta.url));

const ALREADY_RUNNING = 'Exiting because another instance of the app is already running.';

async function start() {
  const quit = () => process.exit();
  if (isWindows() && handleInstallerEvent(process.argv[2], { quit })) return;
  hardenProcess();
  const manifest = readBuildManifest(resourcePath);
  const optionsOf = (argv: readonly string[], workingDirectory: string) =>
    withPathsIn(parseCommandLine(argv, resourcePath, manifest), workingDirectory);
  const given = optionsOf(process.argv, process.cwd());
  const { reportError } = setupErrorLogger(given.devMode);
  const { isDeveloperBuild } = manifest;
  const options = { ...given, isDeveloperBuild, configDirPath: setupConfigDir(given) };

  const service = storedService(options.configDirPath);
  if (service) process.env.QUENBY_SERVICE ??= service;

  const host = createDesktopHost({
    ...options,
    // Somebody who works on the client has one open for their own mail.
    singleInstance: !options.devMode,
    contentSecurityPolicy: CONTENT_SECURITY_POLICY,
    pageEnvironment: documentedEnvironment(),
    bootFacts: window => application.bootFacts(window),
    desktopName,
    translate: text => localized(text),
    log: (message, error) => (error ? reportError(error, { message }) : console.error(message)),
  });
  const application = new Application(host, options, reportError);
  host.on('second-instance', (argv, workingDirectory) =>
    application.handleLaunchOptions(optionsOf(argv, workingDirectory)),
  );
  try {
    await host.start(() => application.prepare());
    await application.start();
  } catch (error) {
    if (error instanceof AlreadyRunning) {
      console.log(options.devMode ? error.message : ALREADY_RUNNING);
    } else {
      reportError(error);
    }
    // Without a window it would only keep everybody else from starting it again.
    host.exit(1);
    return;
  }
  console.log(`App load time: ${Math.round(performance.now())}ms`);
}

/** The variables that pages may know of. */
const DOCUMENTED = [
  'QUENBY_ENV',
  'QUENBY_SERVICE',
  'QUENBY_UPDATE_FEED',
  'APPIMAGE',
  'SNAP',
  'WAYLAND_DISPLAY',
  'XDG_CURRENT_DESKTOP',
  'XDG_SESSION_TYPE',
];

function documentedEnvironment(): Record<string, string> {
  const entries = DOCUMENTED.map(name => [name, process.env[name]] as const);
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined)) as Record<
    string,
    string
  >;
}

function setupErrorLogger(inDevMode: boolean): ErrorLogger {
  const logger = new ErrorLogger({ inSpecMode: false, inDevMode, resourcePath });
  process.on('uncaughtException', (error, origin) => logger.reportError(error, { origin }));
  process.on('unhandledRejection', reason => logger.reportError(reason));
  return logger;
}

start().catch(error => {
  console.error(error);
  process.exit(1);
});
