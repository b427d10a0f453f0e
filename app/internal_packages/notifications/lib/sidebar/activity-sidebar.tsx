/*
 * Draws the sidebar's account of background work from three stores. The task queue is split into
 * sendings, exports and all the rest: the first two get items of their own, while the rest share
 * one line with the phrase of the running sync. That line opens to show the waiting changes and
 * the progress of each folder. Another part of the program can open it through the expandSyncState
 * action.
 */
import { useStores } from 'quenby-component-kit';
import {
  Actions,
  FolderSyncProgressStore,
  GetManyRFC2822Task,
  ReplicaBootstrapStore,
  SendDraftTask,
  TaskQueue,
  localized,
} from 'quenby-exports';
import { useEffect, useState } from 'react';
import { ExportActivity } from './export-activity';
import { SyncActivity } from './sync-activity';
import { SyncbackActivity } from './syncback-activity';

/** What the program does in the background. Takes no room while that is nothing. */
export function ActivitySidebar() {
  const [isExpanded, setExpanded] = useState(false);
  // The action only opens. Closing is left to the person, by a click on the line.
  useEffect(() => Actions.expandSyncState.listen(() => setExpanded(true)), []);
  // The reader depends on isExpanded, so opening the line must fetch the folders without waiting
  // for a store to change. An empty phrase counts as none: the bootstrap's comes first, then that
  // of the folder sync.
  const { tasks, phrase, syncState } = useStores(
    [TaskQueue, FolderSyncProgressStore, ReplicaBootstrapStore],
    () => ({
      tasks: TaskQueue.queue(),
      phrase:
        ReplicaBootstrapStore.getSummaryPhrase() || FolderSyncProgressStore.getSummary().phrase,
      // There can be thousands of folders, so they are only looked at while somebody sees them.
      syncState: isExpanded ? FolderSyncProgressStore.getSyncState() : {},
    }),
  );
  // Each task lands in exactly one of the three lists, so none is told of twice.
  const sends = tasks.filter(task => task instanceof SendDraftTask);
  const exports = tasks.filter(task => task instanceof GetManyRFC2822Task);
  const others = tasks.filter(
    task => !(task instanceof SendDraftTask || task instanceof GetManyRFC2822Task),
  );
  // Sendings and exports alone do not bring up the sync line: with three sendings and no phrase
  // isSyncing is false, but isBusy is true.
  const isSyncing = others.length > 0 || Boolean(phrase);
  const isBusy = isSyncing || tasks.length > 0;
  return (
    <div className={isBusy ? 'sidebar-activity busy' : 'sidebar-activity'}>
      <div className="items">
        {sends.length > 0 && (
          <div className="item">
            <SyncbackActivity tasks={sends} />
          </div>
        )}
        {exports.length > 0 && (
          <div className="item">
            <ExportActivity tasks={exports} />
          </div>
        )}
        {isSyncing && (
          <div className="item" onClick={() => setExpanded(!isExpanded)}>
            <button className="status" aria-expanded={isExpanded}>
              <span className="phrase">{phrase || localized('Syncing your mailbox')}</span>
              <span className="dots">
                <span>.</span>
                <span>.</span>
                <span>.</span>
              </span>
              {isExpanded && <span className="hide">{localized('Hide')}</span>}
            </button>
            {isExpanded && (
              <div className="details">
                <SyncbackActivity tasks={others} />
                <SyncActivity syncState={syncState} />
              </div>
            )}
          </div>
        )}
      </div>
    </div>
  );
}
ActivitySidebar.displayName = 'ActivitySidebar';
ActivitySidebar.containerRequired = false;
ActivitySidebar.containerStyles = { minWidth: 165, maxWidth: 400 };
