import { QuenbyAPIRequest, localized, type APIError } from 'quenby-exports';
import { useEffect, useState } from 'react';
import { CheckboxSetting } from '../../checkbox-setting';

const { makeRequest } = QuenbyAPIRequest;

interface AlwaysOnToggleProps {
  readonly accountId: string;
}

/** A mailbox as the hosted service has it. */
interface HostedMailbox {
  readonly accountId: string;
  readonly alwaysOn?: boolean;
}

/**
 * In a browser: whether the hosted service looks for new mail while nobody has Quenby open. Belongs to
 * one account for as long as it is there, and shows nothing when the service doesn't know it.
 */
export function AlwaysOnToggle({ accountId }: AlwaysOnToggleProps) {
  // Null until the service has answered.
  const [isOn, setOn] = useState<boolean | null>(null);
  const [isSaving, setSaving] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  useEffect(() => {
    positionAtService(accountId).then(setOn, error =>
      console.warn('[always-on] The service could not be asked', error),
    );
  }, []);

  if (isOn === null) return null;
  const change = async () => {
    const enabled = !isOn;
    setOn(enabled);
    setSaving(true);
    setProblem(null);
    try {
      setOn(await changeAtService(accountId, enabled));
    } catch (error) {
      const { statusCode, message } = error as APIError;
      setOn(!enabled);
      setProblem(statusCode ? `HTTP ${statusCode}` : message);
    }
    setSaving(false);
  };
  return (
    <CheckboxSetting
      id={`always-on-${accountId}`}
      label={localized('Keep this mailbox synced when Quenby is closed')}
      isOn={isOn}
      isDisabled={isSaving}
      onToggle={change}
    >
      <div className="platform-note">
        {localized(
          'New mail keeps arriving in the background so it is instant when you return, instead of only while Quenby is open. Turn this off to sync only while Quenby is open.',
        )}
        {problem && (
          <div className="problem" role="alert">
            {problem}
          </div>
        )}
      </div>
    </CheckboxSetting>
  );
}
AlwaysOnToggle.displayName = 'AlwaysOnToggle';

/** Null for a mailbox that the service doesn't know. */
async function positionAtService(accountId: string): Promise<boolean | null> {
  const mailboxes = await makeRequest<readonly HostedMailbox[]>({
    server: 'identity',
    path: '/v1/accounts',
  });
  const mailbox = mailboxes.find(one => one.accountId === accountId);
  return mailbox ? Boolean(mailbox.alwaysOn) : null;
}

async function changeAtService(accountId: string, enabled: boolean): Promise<boolean> {
  const path = `/v1/accounts/${encodeURIComponent(accountId)}/always-on`;
  const mailbox = await makeRequest<HostedMailbox>({
    server: 'identity',
    method: 'PUT',
    path,
    body: { enabled },
  });
  return Boolean(mailbox.alwaysOn);
}
