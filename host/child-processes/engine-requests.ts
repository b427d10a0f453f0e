import type { PageServices } from '../page-services';
import type { EngineRun } from './engine-run';
import type { Engines } from './engines';

/**
 * Runs engines for the pages. Those that synchronise an account or try its settings belong to the
 * page that asked, and end with it; emptying a cache is finished in any case.
 */
export function answerEngineRequests(pages: PageServices, engines: Engines) {
  const runs = new Map<number, EngineRun>();
  let lastRun = 0;

  pages.answer('engine:start', async (window, options) => {
    const number = ++lastRun;
    const run = engines.start(options);
    runs.set(number, run);
    const keepPage = pages.whenPageEnds(window, () => run.kill());
    // Lines may follow the end of the engine, but not that of the page.
    pages.whenPageEnds(window, () => engines.saidLines.forget(number));
    run.on('deltas', lines =>
      pages.tell(window, 'engine:deltas', number, lines, engines.saidLines.add(number, lines)),
    );
    run.on('close', end => {
      keepPage();
      runs.delete(number);
      pages.tell(window, 'engine:close', number, end);
    });
    return number;
  });
  pages.hear('engine:send', (_window, run, message) => runs.get(run)?.send(message));
  pages.hear('engine:kill', (_window, run) => runs.get(run)?.kill());
  pages.hear('engine:attach-to-xcode', (_window, run) => runs.get(run)?.attachToXcode());

  pages.answer('engine:run', async (window, mode, options) => {
    if (mode !== 'test' && mode !== 'reset') throw new Error(`Pages cannot run "${mode}"`);
    let keepPage = () => {};
    try {
      return await engines.run(mode, options, {
        onStart(kill) {
          if (mode === 'test') keepPage = pages.whenPageEnds(window, kill);
        },
      });
    } finally {
      keepPage();
    }
  });
}
