import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { showLastWords } from '../../../host/desktop/last-words';
import { createDesktopHost } from '../../../host/host';
import { initializeLocalization, localized } from '../intl';
import { CONTENT_SECURITY_POLICY } from './content-security-policy';
import { chosenLanguage, LanguageFiles } from './language-files';
import { servePages } from './served-pages';

interface FailedProgram {
  readonly configDirPath: string;
  readonly resourcePath: string;
  readonly isDeveloperBuild: boolean;
}

/** Tells whoever has started the program why no window comes: few people see what it prints. */
export async function tellWhyNothingOpens(error: unknown, program: FailedProgram): Promise<void> {
  const languages = new LanguageFiles(program.resourcePath);
  initializeLocalization(languages.languagesFor(chosenLanguage(program.configDirPath)));
  const reason = reasonOf(error, program.configDirPath);
  if (!(await showLastWords('Quenby', reason))) await showBox(reason, program);
}

function reasonOf(error: unknown, configDirPath: string): string {
  const { code, path = configDirPath, message } = error as NodeJS.ErrnoException;
  if (code === 'ENOSPC' || code === 'EDQUOT') {
    return localized(
      'Quenby cannot open your mail because your disk is full. Make some room and start it again.',
    );
  }
  // The database's library is compiled for one version of Node.
  if (code === 'ERR_DLOPEN_FAILED') {
    return localized("Node.js was updated. Type npm start in Quenby's folder.");
  }
  // Only files and the lock, which is a database, fail with a code.
  return code
    ? localized('Quenby cannot start because it cannot store anything in %@.', path)
    : localized(message);
}

/** Chromium needs a folder to write in, and the program's own may be the one that fails. */
async function showBox(message: string, program: FailedProgram): Promise<void> {
  const configDirPath = await mkdtemp(join(tmpdir(), 'quenby-box-'));
  let endProcess!: () => void;
  const ended = new Promise<void>(resolve => (endProcess = resolve));
  const host = createDesktopHost({
    ...program,
    configDirPath,
    singleInstance: false,
    contentSecurityPolicy: CONTENT_SECURITY_POLICY,
    bootFacts: () => ({}),
    log: console.error,
    endProcess,
  });
  servePages(host, { ...program, configDirPath, safeMode: true });
  try {
    await host.start();
    await host.dialogs.messageBox({
      type: 'error',
      message,
      buttons: [localized('Quit')],
      cancelId: 0,
    });
  } finally {
    host.exit();
    await ended;
    await rm(configDirPath, { recursive: true, force: true, maxRetries: 3 });
  }
}
