/*
 * Starts the program: an installer event is dealt with first, then the options are worked out, the
 * configuration directory is set up and the application is loaded. Each step feeds the next: the
 * manifest helps to read the command line, and what was read decides which directory is set up. A
 * failure from there on is reported, and the process ends with code 1.
 */
import { takeHeadStart } from '../../../host/head-start';
import { AlreadyRunning } from '../../../host/single-instance';
import { isWindows } from '../platform/current-platform';
import { readBuildManifest } from './build-manifest';
import { configDirPathOf, setupConfigDir } from './config-directory';
import { parseCommandLine, withPathsIn } from './launch-options';
import { hardenProcess } from './process-hardening';
import { handleInstallerEvent } from './updates/installer-events';

/** The built program lies in its own resource directory. */
const resourcePath = import.meta.dirname;

const ALREADY_RUNNING = 'Exiting because another instance of the app is already running.';

async function start() {
  const quit = () => process.exit();
  if (isWindows() && handleInstallerEvent(process.argv[2], { quit })) return;
  const userFileMask = hardenProcess();
  const manifest = readBuildManifest(resourcePath);
  const optionsOf = (argv: readonly string[], workingDirectory: string) =>
    withPathsIn(parseCommandLine(argv, resourcePath, manifest), workingDirectory);
  const given = optionsOf(process.argv, process.cwd());
  const options = {
    ...given,
    configDirPath: configDirPathOf(given),
    isDeveloperBuild: manifest.isDeveloperBuild,
    // Somebody who works on the client has one open for their own mail.
    singleInstance: !given.devMode,
    userFileMask,
  };
  try {
    setupConfigDir(options.configDirPath);
    const headStart = await takeHeadStart(options);
    // While Chromium is starting: most of our code is in there, and takes its time too.
    const { runApplication } = await import('./run-application');
    await runApplication({ ...options, headStart }, optionsOf);
  } catch (error) {
    // Skips tellWhyNothingOpens: a second start gets one line on the console.
    if (error instanceof AlreadyRunning) {
      console.log(options.devMode ? error.message : ALREADY_RUNNING);
      process.exit(1);
    }
    console.error(error);
    // The import above may not have been reached, as when setupConfigDir throws.
    const { tellWhyNothingOpens } = await import('./run-application');
    await tellWhyNothingOpens(error, options);
    process.exit(1);
  }
}

// For what the try block does not cover: an unreadable manifest, say, or a failure of
// tellWhyNothingOpens itself.
start().catch(error => {
  console.error(error);
  process.exit(1);
});
