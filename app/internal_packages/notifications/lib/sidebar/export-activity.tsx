/*
 * Shows one line for each export task, with a bar as soon as the total is known. The numbers come
 * from the task itself, and until it has any the line says that the export is being prepared.
 */
import { Platform, localized, type GetManyRFC2822Task } from 'quenby-exports';

interface ExportActivityProps {
  readonly tasks: readonly GetManyRFC2822Task[];
}

/** How far the exports of whole folders have come. */
export function ExportActivity({ tasks }: ExportActivityProps) {
  return tasks.map(task => {
    // A result outranks the last progress. With neither, all three are 0, and the check on total
    // below avoids dividing by it. 500 of 2000 gives a bar of 25%.
    const { total = 0, exported = 0, failed = 0 } = task.result ?? task.progress ?? {};
    return (
      <div key={task.id} className="export">
        {exportText(total, exported, failed)}
        {total > 0 && (
          <div className="track">
            <div className="done" style={{ width: `${Math.round((exported / total) * 100)}%` }} />
          </div>
        )}
      </div>
    );
  });
}

function exportText(total: number, exported: number, failed: number): string {
  if (total === 0) return localized('Preparing export...');
  const counts = [exported, total].map(count => count.toLocaleString(Platform.systemLanguage));
  return failed > 0
    ? localized(
        'Exporting... %1$@ / %2$@ (%3$@ failed)',
        ...counts,
        failed.toLocaleString(Platform.systemLanguage),
      )
    : localized('Exporting... %1$@ / %2$@', ...counts);
}
