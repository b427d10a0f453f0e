/*
 * Keeps one account's mail in step with its servers until the client goes, a stop is requested or
 * something fails for good. The first two input lines give the account and an identity; then the
 * state file and the database are opened and handed to a run that wires the parts together. The
 * parts share one engine object and reach each other through callbacks, and each later input line
 * is a JSON request passed to the part in charge. Once the run is going, its endings share one
 * shutdown, which stops the parts, delivers what is owed and closes both files last.
 */
import { join } from 'node:path';
import { readAccountLine, type Account } from '../account';
import { AskedBodies } from '../bodies/asked-bodies';
import { Downloads } from '../bodies/downloads';
import { FetchAhead } from '../bodies/fetch-ahead';
import { forgetToldNews, repeatNews, unsortedNews } from '../bodies/told-news';
import { Connections } from '../connection/connections';
import { SleepWatch } from '../connection/sleep-watch';
import { Checkpoints } from '../database/checkpoints';
import { DiskWatch, roomOnDisk } from '../database/disk-watch';
import { LazyDav } from '../dav/lazy-dav';
import { MailDatabase } from '../database/mail-database';
import { isMigrated, migrate } from '../database/migrate';
import { hasNoRoom } from '../database/sqlite-file';
import { DeltaPrinter } from '../deltas';
import { DraftUploads } from '../drafts/draft-uploads';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { ClientInput, ClientOutput, type EngineRequest } from '../line-protocol';
import { localMail } from '../local-mail';
import { EngineLog } from '../log';
import { claimMoments } from '../metadata/claimed-moments';
import { Expirations } from '../metadata/expirations';
import { SharedValues } from '../metadata/shared-values';
import { ProcessState } from '../process-state';
import { SearchRows } from '../search/search-rows';
import { Deliveries } from '../sending/deliveries';
import { SentCopies } from '../sending/sent-copies';
import { SmtpLogins } from '../sending/smtp-logins';
import { stateFilePath, type StateFile } from '../state-file';
import { MailboxReader } from '../sync/mailbox-reader';
import { TaskRunner } from '../tasks/task-runner';
import { isWithoutCode, loadDavTasks } from '../tasks/task-table';
import { HostedService } from '../tracking/hosted-service';
import { ReadingResults } from '../tracking/reading-results';
import { completeState } from './complete-state';
import { finishForgetting } from './forget-mail';
import { openState } from './open-state';
import type { Mode, RunOptions } from './run';
import { ServiceError } from './service-error';
import { stopRequest } from './stop-request';

/** Serves one account until the client is gone. */
export const sync: Mode = async options => {
  const input = new ClientInput(process.stdin);
  // The client wrote these lines and counts on them.
  stopRequest.listen(() => input.takeWhatHasArrived());
  // These two lines are taken one by one, in this order, before the run listens to the rest of the
  // input. Input that has already ended gives an empty string, left for readAccountLine to judge.
  const account = readAccountLine((await input.next()) ?? '');
  const identity = await input.next();
  const hostedService = HostedService.ofIdentityLine(identity, process.env['IDENTITY_SERVER']);
  const log = EngineLog.ofAccount(options.configDir, account, options.verbose);
  // From here on a stray error is logged and the process goes on, where Node would end it by
  // default.
  process.on('uncaughtException', error => log.write('Unexpected error', error));
  process.on('unhandledRejection', error => log.write('Unexpected error', error));

  try {
    const state = await openState(stateFilePath(options.configDir, account.id), input);
    // Without a state there is nothing to serve: after a stop request the process ends by its
    // signal, otherwise with an empty result and exit code 0.
    if (!state) return stopRequest.hasCome ? stopRequest.obey() : {};
    const database = MailDatabase.open(options.configDir);
    if (!isMigrated(database)) migrate(database, text => log.write(text));
    const { configDir } = options;
    // Has to be done before the run starts, as its parts read and write the same state and
    // database.
    await finishForgetting({ configDir, account, state, database });
    return await new SyncRun(
      options,
      account,
      hostedService,
      input,
      log,
      state,
      database,
    ).untilEnd();
  } catch (error) {
    // A full disk only delays the error: when there is room, the input ends or a stop comes, it is
    // thrown after all, unless a stop was requested.
    if (hasNoRoom(error)) await waitForRoom(options, account, input);
    if (stopRequest.hasCome) return stopRequest.obey();
    throw error;
  }
};

/** To end and be started again, time after time, would count as breaking down. */
async function waitForRoom({ configDir }: RunOptions, { id }: Account, input: ClientInput) {
  // The failure may have come before there was a run, so this makes its own output and process
  // state.
  new ProcessState(id, new ClientOutput(process.stdout)).note({ diskError: true });
  const end = new AbortController();
  // Calls at once if the request has come already, so the signal can be aborted before the wait
  // begins.
  stopRequest.listen(() => end.abort());
  void input.whenEnded.then(() => end.abort());
  await roomOnDisk(probePath(configDir, id), end.signal);
}

/** Written now and then to find out whether anything can be written. */
function probePath(configDir: string, accountId: string): string {
  return join(configDir, `drovan-${accountId}.probe`);
}

/** The parts of a running engine, put together. */
class SyncRun {
  private readonly output = new ClientOutput(process.stdout);
  private readonly printer = new DeltaPrinter(this.output);
  private readonly checkpoints: Checkpoints;
  private readonly diskWatch: DiskWatch;
  private readonly connections: Connections;
  private readonly engine: Engine;
  private readonly tasks: TaskRunner;
  private readonly downloads: Downloads;
  private readonly bodies: AskedBodies;
  private readonly ahead: FetchAhead;
  private readonly searchRows: SearchRows;
  private readonly reader: MailboxReader;
  /**
   * Field initialisers run before the constructor body, when there is no engine yet; hence a
   * function that is called later.
   */
  private readonly dav = new LazyDav(() => this.engine);
  private readonly expirations: Expirations;
  private readonly results: ReadingResults;
  private readonly sharedValues: SharedValues;
  private readonly draftUploads: DraftUploads;
  private readonly sentCopies: SentCopies;
  private readonly sleepWatch = new SleepWatch(() => this.wake());
  /**
   * Does nothing until untilEnd() sets it. Whoever hands it on does so after that, or wraps it in
   * a function that looks it up when called.
   */
  private fail: (error: unknown) => void = () => undefined;
  private ending: Promise<void> | undefined;
  /**
   * Lines waiting for a load to finish; undefined means that lines are handled as they come.
   */
  private held: string[] | undefined;
  private loading: Promise<void> | undefined;

  /**
   * The order counts: mail and connections are made first, then the engine object that the parts
   * below are given. Callbacks to the reader or the tasks look them up only when called, as those
   * are made later.
   */
  constructor(
    { configDir, verbose }: RunOptions,
    account: Account,
    hostedService: HostedService | null,
    private readonly input: ClientInput,
    private readonly log: EngineLog,
    state: StateFile,
    database: MailDatabase,
  ) {
    const mail = localMail(account, state, database, this.printer);
    if (hostedService) hostedService.onTime = time => mail.metadata.goBy(time);
    this.checkpoints = new Checkpoints(database);
    const processState = new ProcessState(account.id, this.output);
    this.diskWatch = new DiskWatch(
      [database, state],
      probePath(configDir, account.id),
      diskError => {
        processState.note({ diskError });
        // What came in meanwhile could not be stored.
        if (!diskError) this.wake();
      },
    );
    this.connections = new Connections({
      account,
      log,
      verbose,
      processState,
      inboxPath: () => mail.folders.withRole('inbox')?.path,
      onInboxChange: () => this.reader.lookAtInbox(),
      onInboxOpen: inbox => this.reader.inboxIsOpen(inbox),
      onServerUp: () => this.reader.serverIsUp(),
      onRefusedLogin: () => this.fail(refusedLogin()),
    });
    const { server, crawler, bulkReader, downloader, uploader } = this.connections;
    const findMoved = () => this.reader.findMoved();
    const refreshCopies = () => this.reader.refreshCopies();
    const connections = { server, crawler, bulkReader, downloader, uploader };
    const { dav } = this;
    const smtpLogins = new SmtpLogins({ account, log, server, state });
    const others = { configDir, log, dav, hostedService, smtpLogins, findMoved, refreshCopies };
    this.engine = { ...mail, ...connections, ...others };
    this.results = new ReadingResults(this.engine, hostedService);
    // The reader is asked through a function because it does not exist yet. Without a hosted
    // service, or without a token for it, no claiming function is passed.
    this.expirations = new Expirations(
      this.engine,
      () => this.reader.foldersReadAt,
      hostedService?.hasToken
        ? moments => claimMoments(this.engine, hostedService, moments)
        : undefined,
    );
    this.sharedValues = new SharedValues(this.engine, hostedService);
    this.draftUploads = new DraftUploads(this.engine);
    this.sentCopies = new SentCopies(this.engine);
    const owed = [this.draftUploads, this.sentCopies];
    // Both report into one flag. If the drafts have room again while the sent copies still lack
    // it, some() stays true and the mailbox is still noted as full.
    for (const messages of owed) {
      messages.onRoomChange = () =>
        processState.note({ isMailboxFull: owed.some(({ lackRoom }) => lackRoom) });
    }
    this.tasks = new TaskRunner(this.engine);
    dav.onFreedLetters = () => void this.tasks.sendFreedLetters();
    this.downloads = new Downloads(this.engine);
    this.bodies = new AskedBodies(this.engine, this.downloads);
    this.searchRows = new SearchRows(this.engine);
    this.ahead = new FetchAhead(this.engine, this.downloads, this.searchRows);
    this.reader = new MailboxReader(this.engine, {
      // Fetching what is new is awaited first; only then are bodies asked for again, followed by
      // those of drafts that were changed elsewhere.
      onNews: async () => {
        await this.ahead.fetchNew();
        this.bodies.askAgain();
        this.bodies.ask(this.engine.drafts.takeChangedElsewhere());
      },
      onMuchToRead: () => this.ahead.prepare(),
      onFirst: () => this.ahead.fetchFirst(),
      onBegun: () => this.dav.start(),
      onAllRead: () => this.ahead.readAll(),
      onUnreadable: unreadableFolder => processState.note({ unreadableFolder }),
      onTurnedAway: isTurnedAway => processState.note({ isTurnedAway }),
    });
    mail.store.onSearchOutdated = () => {
      this.ahead.start();
      this.searchRows.start();
    };
  }

  /** Resolves when the client is gone; fails when the engine cannot go on. */
  untilEnd(): Promise<object> {
    return new Promise<object>((resolve, reject) => {
      // A promise settles once, and both ways wait for the same shutdown. If the input ends and a
      // login is refused during the shutdown, resolve was attached first and the run still counts
      // as a success. A shutdown that fails itself rejects in either case.
      const end = () => void this.end().then(() => resolve({}), reject);
      this.fail = error => void this.end().then(() => reject(error), reject);
      this.engine.store.database.onDamage = this.fail;
      this.engine.state.onDamage = this.fail;
      // A client that no longer reads shows up as an error on stdout. Without this listener it
      // would only be logged as an uncaught exception and the engine would run on.
      process.stdout.on('error', end);
      if (this.engine.state.isRemains) this.log.write('The state file was damaged');
      completeState(this.engine);
      Deliveries.forgetOld(this.engine.state);
      this.draftUploads.restore();
      this.sentCopies.restore();
      // Lines that arrive while earlier tasks are resumed wait for them. The real fail has to be
      // set by now, since a failed load is reported to it.
      this.holdLinesFor(this.tasks.resume());
      this.expirations.start();
      this.results.start();
      this.sharedValues.start();
      this.downloads.start();
      this.searchRows.start();
      this.input.listen(line => this.receive(line), end);
      this.reader.start();
      // In a new account its first mail goes before, and a password that is refused counts at each server.
      const { account, folders } = this.engine;
      const inbox = folders.withRole('inbox');
      // For an account whose inbox has been read into the state before; otherwise the reader's
      // onBegun starts it.
      if (inbox && folders.state(inbox.id) && !account.wasRefused) this.dav.start();
      // Neither resolves nor rejects, so no final object is printed: the process ends by the
      // signal, even if the shutdown failed.
      stopRequest.listen(() => void this.end().finally(() => stopRequest.obey()));
    });
  }

  /** Lines of the client keep their order while something has to be loaded for the first of them. */
  private holdLinesFor(loading: Promise<void>): void {
    // Kept in a local variable too, because a released line may itself need a load. With a task
    // without code and a need-bodies held, releasing the first one sets a new array, and the
    // second goes into that one behind it.
    const held: string[] = [];
    this.held = held;
    this.loading = loading.then(() => {
      this.held = undefined;
      for (const line of held) this.receive(line);
    });
    // Also catches what a held line throws when it is handled, since the release is part of this
    // promise.
    this.loading.catch(this.fail);
  }

  /**
   * A line that cannot be parsed or has an unknown type is logged and skipped; the run goes on.
   */
  private receive(line: string): void {
    if (this.held) return void this.held.push(line);
    let message: EngineRequest;
    try {
      message = JSON.parse(line) as EngineRequest;
    } catch {
      this.log.write('The client sent a line that is not JSON');
      return;
    }
    switch (message.type) {
      case 'queue-task':
        if (!isWithoutCode(message.task)) return this.tasks.queue(message.task);
        // Sets the queue first, so that the same line, received again below, becomes its first
        // entry and is handled once the code is there.
        this.holdLinesFor(loadDavTasks());
        return this.receive(line);
      case 'cancel-task':
        return this.tasks.cancel(message.taskId);
      case 'need-bodies':
        return this.bodies.ask(message.ids);
      case 'need-files':
        return this.bodies.askForFiles(message.ids, message.clickedId);
      case 'repeat-news':
        return void this.repeatNews();
      case 'rules-have-run':
        return forgetToldNews(this.engine.state, message.ids);
      case 'wake-workers':
        return this.wake();
      case 'look-at-folders':
        return this.reader.lookAtShown(message.ids);
      case 'sync-calendar':
        return this.dav.look();
      default:
        this.log.write(
          `The client asks for ${String((message as { type: unknown }).type)}, which is not known here`,
        );
    }
  }

  private async repeatNews(): Promise<void> {
    const unsorted = unsortedNews(this.engine.state);
    if (unsorted.length === 0) return;
    // Another program may have moved some of it since, and what somebody has filed is not to be sorted again.
    await this.reader.findMoved();
    // The shutdown may have begun during the wait, and by now the database and the state may be
    // closed.
    if (!this.ending) repeatNews(this.engine, unsorted);
  }

  /**
   * Comes from the client, from the sleep watch and when the disk has room again, so it can reach
   * parts that are already running.
   */
  private wake(): void {
    this.connections.wake();
    this.draftUploads.start();
    this.sentCopies.start();
    this.results.wake();
    this.sharedValues.wake();
    this.expirations.wake();
    this.reader.lookAround();
    this.dav.wake();
  }

  private end(): Promise<void> {
    // Later calls get the promise of the first, so the shutdown runs once however many reasons
    // there are to end.
    return (this.ending ??= this.endAll());
  }

  /**
   * First stops the parts that begin work on their own, then waits for work already accepted, and
   * only then closes what that work needs.
   */
  private async endAll(): Promise<void> {
    this.sleepWatch.end();
    this.diskWatch.end();
    this.expirations.end();
    this.results.end();
    this.sharedValues.end();
    this.dav.end();
    this.reader.end();
    this.ahead.end();
    this.searchRows.end();
    this.downloads.end();
    // Lines held for this load are released as part of the promise, so tasks among them are queued
    // before the runner ends.
    await this.loading;
    await this.tasks.end();
    const owed = [this.draftUploads, this.sentCopies];
    // Needs the connections, which are ended just below; with the server down nothing is brought
    // and the shutdown does not wait for it.
    if (this.connections.server.isUp) await Promise.all(owed.map(messages => messages.bringLast()));
    for (const messages of owed) messages.end();
    this.connections.end();
    // The printer writes into the output, so it has to be emptied before the output is waited for.
    this.printer.flush();
    await this.output.flushed();
    await this.checkpoints.end();
    this.engine.store.database.close();
    this.engine.state.close();
  }
}

/**
 * The run's final object then has ErrorAuthentication as its error and imap as its error_service.
 */
function refusedLogin(): ServiceError {
  return new ServiceError('imap', new KeyedError('ErrorAuthentication', 'The login was refused'));
}
