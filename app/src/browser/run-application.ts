/*
 * Sets up error reporting and the environment, builds the host and the application that refer to
 * each other, and then starts both. The host starts first and is handed the application's
 * preparation; the application's own start follows once that has succeeded. A failure in either is
 * reported and ends the program with code 1.
 */
import type { HeadStart } from '../../../host/head-start';
import { createDesktopHost } from '../../../host/host';
import { rememberFileMask } from '../../../host/user-programs';
import { ErrorLogger } from '../environment/error-logger';
import { localized } from '../intl';
import { Application, type ApplicationOptions } from './application';
import { CONTENT_SECURITY_POLICY } from './content-security-policy';
import { desktopName } from './desktop/package-description';
import type { LaunchOptions } from './launch-options';
import { storedService } from './stored-service';

/** Beside it, since the start loads this file alone. */
export { tellWhyNothingOpens } from './failed-start';

interface ProgramOptions extends ApplicationOptions {
  readonly singleInstance: boolean;
  readonly userFileMask: number;
  readonly headStart: HeadStart;
}

/**
 * The program from the moment when its configuration directory is its own.
 *
 * @param optionsOf reads the command line of somebody who starts the program again
 */
export async function runApplication(
  options: ProgramOptions,
  optionsOf: (argv: readonly string[], workingDirectory: string) => LaunchOptions,
) {
  rememberFileMask(options.userFileMask);
  const { reportError } = setupErrorLogger(options);
  const service = storedService(options.configDirPath);
  // A service named in the environment wins over the stored one. This has to come before the host
  // is made, as the variables for pages are read at that moment.
  if (service) process.env.QUENBY_SERVICE ??= service;

  const host = createDesktopHost({
    ...options,
    contentSecurityPolicy: CONTENT_SECURITY_POLICY,
    pageEnvironment: documentedEnvironment(),
    // The application is made further down, so it may be touched only inside this function. A call
    // before then would throw.
    bootFacts: window => application.bootFacts(window),
    desktopName,
    translate: text => localized(text),
    log: (message, error) => (error ? reportError(error, { message }) : console.error(message)),
  });
  const application = new Application(host, options, reportError);
  // Heard from before the host starts, so that no second start during the wait below goes
  // unnoticed.
  host.on('second-instance', (argv, workingDirectory) =>
    application.handleLaunchOptions(optionsOf(argv, workingDirectory)),
  );
  try {
    await host.start(() => application.prepare());
    await application.start();
  } catch (error) {
    reportError(error);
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
  'XDG_CURRENT_DESKTOP',
];

function documentedEnvironment(): Record<string, string> {
  const entries = DOCUMENTED.map(name => [name, process.env[name]] as const);
  // Unset variables are left out, while one set to an empty text stays.
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined)) as Record<
    string,
    string
  >;
}

function setupErrorLogger({ devMode, resourcePath }: ProgramOptions): ErrorLogger {
  const logger = new ErrorLogger({ inSpecMode: false, inDevMode: devMode, resourcePath });
  // With a listener here, Node no longer ends the process on an uncaught error.
  process.on('uncaughtException', (error, origin) => logger.reportError(error, { origin }));
  process.on('unhandledRejection', reason => logger.reportError(reason));
  return logger;
}
