import { countImportable, localized, type SieveImportResult, withColon } from 'quenby-exports';
import { BusyLine } from './busy-line';

/** How far the person has come with taking over the filters of a webmail. */
export type ImportProgress =
  | { readonly step: 'offered' | 'confirming' | 'running' }
  | { readonly step: 'failed'; readonly message: string }
  | { readonly step: 'done'; readonly result: SieveImportResult };

interface ImportAreaProps {
  /** The active one, where the webmail keeps its filters. */
  readonly script: string;
  readonly progress: ImportProgress;
  readonly onProgress: (progress: ImportProgress) => void;
  readonly onTakeOver: () => void;
}

export function ImportArea({ script, progress, onProgress, onTakeOver }: ImportAreaProps) {
  if (progress.step === 'running') {
    return <BusyLine text={localized('Importing rules into Quenby…')} />;
  }
  if (progress.step === 'failed') return <p className="problem">{progress.message}</p>;
  if (progress.step === 'done') return <Outcome {...progress.result} />;

  const { importable } = countImportable(script);
  if (importable === 0) return null;
  if (progress.step === 'offered') {
    return (
      <button className="btn btn-emphasis" onClick={() => onProgress({ step: 'confirming' })}>
        {localized('Import & manage in Quenby (%@)', importable)}
      </button>
    );
  }
  return (
    <div className="import-confirmation">
      <p>
        {localized(
          'This will recreate these rules inside Quenby (fully editable) and remove the originals from your webmail filters, so they run from one place. Continue?',
        )}
      </p>
      <button className="btn btn-emphasis" onClick={onTakeOver}>
        {localized('Import & take over')}
      </button>
      <button className="btn" onClick={() => onProgress({ step: 'offered' })}>
        {localized('Cancel')}
      </button>
    </div>
  );
}

function Outcome({ imported, notPublished, skipped }: SieveImportResult) {
  const texts = [
    localized('Imported %@ rule(s) into Quenby — you can now edit them below.', imported),
    notPublished > 0 &&
      localized('%@ could not be taken over and were left on the server.', notPublished),
  ];
  return (
    <div role="status">
      <p>{texts.filter(Boolean).join(' ')}</p>
      {skipped.length > 0 && (
        <ul className="skipped-filters">
          {skipped.map(({ name, reason }, index) => (
            <li key={index}>
              {withColon(name)} {reason}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
