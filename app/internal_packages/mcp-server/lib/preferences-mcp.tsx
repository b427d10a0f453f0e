/*
 * Puts together the preferences page of the MCP server: its switch, state and error, and, while it
 * is switched on, the setup, the account access and the log. The controls here only write to
 * `AppEnv.config`. `McpServerManagerStore` watches those settings, starts or stops the server and
 * then triggers, upon which the page reads `isRunning` and `getError` again.
 */
import { localized } from 'quenby-exports';
import { Switch, useSetting, useStores } from 'quenby-component-kit';
import { useEffect, useState } from 'react';
import { ConnectionColumn } from './connection-column';
import { McpServerManagerStore } from './mcp-server-manager';
import { getMcpConfig } from './mcp-settings';
import { PreferencesMcpAccounts } from './preferences-mcp-accounts';
import { PreferencesMcpAudit } from './preferences-mcp-audit';
import { QuickSetupColumn, type SetupProgress } from './quick-setup-column';
import { Section } from './section';

/** Lets the person open their mail to assistants on this computer, and see what these do. */
export function PreferencesMcp() {
  // What the settings ask for, not what the server does. It is true at once after switching on,
  // while the state still says stopped, and stays true when the port turns out to be in use.
  const enabled = Boolean(useSetting('core.mcp.enabled'));
  // Kept up here because `WhileEnabled` goes away when the server is switched off. The hint to try
  // it is still there after switching on again.
  const [hasAdded, setHasAdded] = useState(false);
  const { isRunning, error } = useStores([McpServerManagerStore], () => ({
    isRunning: McpServerManagerStore.isRunning(),
    error: McpServerManagerStore.getError(),
  }));
  return (
    <div className="preferences-mcp">
      <Section title={localized('MCP Server')}>
        <div>
          {localized(
            'The MCP server lets AI assistants (like Claude Desktop) read and interact with your email.',
          )}
        </div>
        <div className="server-switch">
          <Switch
            checked={enabled}
            onChange={() => AppEnv.config.set('core.mcp.enabled', !enabled)}
            label={localized('Enable MCP Server')}
          />
          {localized('Enable MCP Server')}
          {enabled && (
            <span className={isRunning ? 'server-state running' : 'server-state'}>
              {isRunning ? localized('Running') : localized('Stopped')}
            </span>
          )}
        </div>
        {error && (
          <div className="mcp-error" role="alert" dir="auto">
            {error}
          </div>
        )}
      </Section>
      {enabled && <WhileEnabled hasAdded={hasAdded} onAdded={() => setHasAdded(true)} />}
    </div>
  );
}
PreferencesMcp.displayName = 'PreferencesMcp';

function WhileEnabled(progress: SetupProgress) {
  // Read from the settings only on mounting. Later changes come through `ConnectionColumn`, and
  // both columns get the same value.
  const [port, setPort] = useState(() => getMcpConfig().port);
  const [enabledAccounts, setEnabledAccounts] = useState(() => getMcpConfig().enabledAccounts);
  useEffect(() => {
    const follow = () => setEnabledAccounts(getMcpConfig().enabledAccounts);
    // Closes the circle: a click in the account list only writes the setting, and this brings the
    // new map back into the state. Changes made elsewhere arrive the same way.
    const watcher = AppEnv.config.onDidChange('core.mcp.enabledAccounts', follow);
    // Each switching on mounts this anew, and would otherwise leave one more watcher behind.
    return () => watcher.dispose();
  }, []);
  return (
    <>
      <section className="settings-section mcp-columns">
        <QuickSetupColumn port={port} {...progress} />
        <ConnectionColumn port={port} onChangePort={setPort} />
      </section>
      <Section title={localized('Account Access')}>
        <div>
          {localized(
            'Choose which accounts and folders the MCP server can access. All accounts are enabled by default.',
          )}
        </div>
        <PreferencesMcpAccounts
          enabledAccounts={enabledAccounts}
          onChange={next => AppEnv.config.set('core.mcp.enabledAccounts', next)}
        />
      </Section>
      <PreferencesMcpAudit />
    </>
  );
}
