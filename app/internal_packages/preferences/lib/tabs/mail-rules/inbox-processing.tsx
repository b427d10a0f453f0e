import { RetinaImg, useStores } from 'quenby-component-kit';
import { AccountStore, Actions, MailRulesStore, Platform, localized } from 'quenby-exports';

/** Applies the account's rules to the mail that is there already. */
export function InboxProcessing({ accountId }: { readonly accountId: string }) {
  const progress = useStores([MailRulesStore], () => MailRulesStore.reprocessState());
  return (
    <div className="inbox-processing">
      <button
        className="btn"
        disabled={progress.has(accountId)}
        onClick={() => processInbox(accountId)}
      >
        {localized('Process entire inbox')}
      </button>
      <div className="runs">
        {[...progress].map(([id, { count }]) => (
          <div key={id} className="run">
            <RetinaImg name="sending-spinner.gif" style={{ width: 18 }} />
            <span>
              <strong dir="auto">{AccountStore.accountForId(id)?.emailAddress}</strong>
              {` — ${localized('%@ processed', count.toLocaleString(Platform.systemLanguage))}`}
            </span>
            <button className="btn btn-small" onClick={() => Actions.stopReprocessingMailRules(id)}>
              {localized('Stop')}
            </button>
          </div>
        ))}
      </div>
    </div>
  );
}

function processInbox(accountId: string): void {
  const rules = MailRulesStore.rulesForAccountId(accountId);
  const needsBodies = rules.some(({ conditions }) =>
    conditions.some(({ templateKey }) => templateKey === 'body'),
  );
  if (needsBodies) {
    void AppEnv.showErrorDialog(
      localized(
        "One or more of your mail rules requires the bodies of messages being processed. These rules can't be run on your entire mailbox.",
      ),
    );
  } else if (rules.length === 0) {
    void AppEnv.showErrorDialog(
      localized(
        "You haven't created any mail rules. To get started, define a new rule above and tell Quenby how to process your inbox.",
      ),
    );
  } else Actions.startReprocessingMailRules(accountId);
}
