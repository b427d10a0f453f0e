/*
 * Shows the filters that an account's mail server runs and offers to import them. A wrapper keyed
 * by the account's id holds the stateful part, so another account starts afresh. That part keeps
 * two values: the filters, which decide what is drawn, and the progress of an import. Loading
 * fills the first; a takeover runs the import and then loads again, so that the list shows what
 * the server has afterwards.
 */
import { pressable } from 'quenby-component-kit';
import { importServerRules, localized, sieveStatusForAccount, type Account } from 'quenby-exports';
import { useEffect, useState } from 'react';
import { BusyLine } from './busy-line';
import { ImportArea, type ImportProgress } from './import-area';
import { knownServerFilters, loadServerFilters, type ServerFilters } from './server-filters';
import { ServerRuleList } from './server-rule-list';

interface ServerMailRulesProps {
  readonly account: Account;
}

/** The filters that run on the account's mail server, whoever has made them. */
export function ServerMailRules({ account }: ServerMailRulesProps) {
  // What is open or under way belongs to the account that it was begun for.
  return <FiltersOfAccount key={account.id} account={account} />;
}
ServerMailRules.displayName = 'ServerMailRules';

/**
 * The filters take four forms: undefined while they load, null where nothing is to be shown,
 * 'failed' or 'untrusted' after an error, and otherwise an object with the rules and scripts.
 */
function FiltersOfAccount({ account }: ServerMailRulesProps) {
  const [filters, setFilters] = useState(() => knownServerFilters(account));
  // Kept here and not in the import area, which leaves the page while filters load. Its result
  // would otherwise be lost in the reload that follows an import.
  const [progress, setProgress] = useState<ImportProgress>({ step: 'offered' });
  // Going back to undefined first brings up the busy line and takes away the old list or error,
  // together with its links.
  const load = async () => {
    setFilters(undefined);
    setFilters(await loadServerFilters(account));
  };
  // Runs once per mount, which is enough because the key mounts this anew for each account.
  // Filters that are known already, null included, need no load.
  useEffect(() => {
    if (filters === undefined) void load();
  }, []);

  // The import is awaited before 'done' is set, so 'running' stays visible meanwhile. If it
  // rejects, the reload is skipped and its message is shown.
  const takeOver = async () => {
    setProgress({ step: 'running' });
    try {
      setProgress({ step: 'done', result: await importServerRules(account.id) });
      await load();
    } catch (error) {
      setProgress({ step: 'failed', message: (error as Error).message });
    }
  };

  // Has to come before the check for an object below, since typeof null is 'object' too.
  if (filters === null) return null;
  return (
    <section className="server-mail-rules">
      <h2>{localized('On the mail server')}</h2>
      {filters === undefined && (
        <BusyLine text={localized('Checking the mail server for rules…')} />
      )}
      {(filters === 'failed' || filters === 'untrusted') && (
        <>
          <p className="problem">
            {filters === 'failed'
              ? localized('Could not reach the mail server.')
              : localized('Certificate Error')}
          </p>
          <a {...pressable(() => void load())}>{localized('Try again')}</a>
        </>
      )}
      {typeof filters === 'object' && (
        <>
          <Unpublished account={account} />
          <Filters {...filters} />
          {filters.rules.length > 0 && (
            <ImportArea
              script={filters.activeScript}
              progress={progress}
              onProgress={setProgress}
              onTakeOver={takeOver}
            />
          )}
          <a {...pressable(() => void load())}>{localized('Refresh')}</a>
        </>
      )}
    </section>
  );
}

/** What keeps the person's own rules from the server. */
function Unpublished({ account }: ServerMailRulesProps) {
  // An account without a status, or with one that has no error, shows nothing.
  const reason = sieveStatusForAccount(account.id)?.lastError;
  if (!reason) return null;
  return (
    <p className="problem">
      {localized('Your rules could not be brought to the mail server. %@', reason)}
    </p>
  );
}

function Filters({ rules, inactiveScripts }: ServerFilters) {
  return (
    <>
      <p className="platform-note">
        {localized(
          'These rules run on the mail server itself, before mail reaches any client, and apply on every device. Rules you create below are published here automatically. To edit the ones already on the server, import them into Quenby.',
        )}
      </p>
      {rules.length > 0 ? (
        <ServerRuleList rules={rules} />
      ) : (
        <p>{localized('No rules are set up on the mail server for this account.')}</p>
      )}
      {inactiveScripts.length > 0 && (
        <p>
          {localized('Also stored on the server, but not active: %@', inactiveScripts.join(', '))}
        </p>
      )}
    </>
  );
}
