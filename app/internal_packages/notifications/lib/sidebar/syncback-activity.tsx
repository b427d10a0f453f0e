/*
 * Adds up the waiting tasks by label and shows one line for each. Tasks without a label are not
 * counted; if no others wait, one general line stands for them.
 */
import { Platform, localized, type Task } from 'quenby-exports';

interface SyncbackActivityProps {
  readonly tasks: readonly Task[];
}

/** What still has to reach the mail servers, by kind. */
export function SyncbackActivity({ tasks }: SyncbackActivityProps) {
  if (tasks.length === 0) return null;
  const counts = itemsByLabel(tasks);
  if (counts.size === 0) return <div>{localized('Applying changes...')}</div>;
  return [...counts].map(([label, count]) => (
    <div key={label} className="pending">
      <span className="label">{label}...</span>
      <span className="count">({count.toLocaleString(Platform.systemLanguage)})</span>
    </div>
  ));
}

/**
 * Tasks with 2 and 1000 items under the label "Archiving" give one entry of 1002. Entries keep the
 * order in which their labels first came.
 */
function itemsByLabel(tasks: readonly Task[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const task of tasks) {
    const label = task.label();
    if (label) counts.set(label, (counts.get(label) ?? 0) + Number(task.numberOfImpactedItems()));
  }
  return counts;
}
