/*
 * Shows the port, access level, endpoint and token of the server, and lets the person change the
 * port and level or renew the token. The access level is saved at once. A typed port first goes to
 * the parent, comes back as a prop and is saved only after a pause. The token and whether it is
 * kept come from the server's store.
 */
import { localized } from 'quenby-exports';
import { RetinaImg, useSetting, useStores } from 'quenby-component-kit';
import { useEffect, useId } from 'react';
import { CopyButton } from './copy-button';
import { McpServerManagerStore } from './mcp-server-manager';
import { getMcpConfig } from './mcp-settings';
import { Column } from './section';

/** The server starts anew with every port: whoever types one passes through others. */
const TYPING_MS = 500;
const HIGHEST_PORT = 65_535;

interface ConnectionColumnProps {
  /**
   * What the field shows, which can be ahead of the saved setting while someone types.
   */
  readonly port: number;
  readonly onChangePort: (port: number) => void;
}

/** How assistants reach the server, and how far they may go. */
export function ConnectionColumn({ port, onChangePort }: ConnectionColumnProps) {
  // Ties the labels to their fields with ids that no other instance on the page shares.
  const id = useId();
  const accessLevel = useSetting('core.mcp.accessLevel') || 'read-only';
  const { token, isKept } = useStores([McpServerManagerStore], () => ({
    token: McpServerManagerStore.getToken(),
    isKept: McpServerManagerStore.isTokenKept(),
  }));
  useEffect(() => {
    // Nothing to save. Whoever types the saved port again within the pause ends up here, after the
    // cleanup has dropped the waiting timer.
    if (port === getMcpConfig().port) return undefined;
    const timer = setTimeout(() => AppEnv.config.set('core.mcp.port', port), TYPING_MS);
    // Each new port cancels the save of the one before: of 8, 80, 808 and 8080 typed quickly, only
    // 8080 is saved.
    return () => clearTimeout(timer);
  }, [port]);
  const typePort = (text: string) => {
    const typed = parseInt(text, 10);
    // An emptied field parses to NaN, which fails both comparisons, so the port stays as it was.
    // So it does for 0 or 70000.
    if (typed >= 1 && typed <= HIGHEST_PORT) onChangePort(typed);
  };
  return (
    <Column title={localized('Connection')}>
      <div className="connection">
        <label htmlFor={`${id}-port`}>{localized('Port')}</label>
        <input
          id={`${id}-port`}
          type="number"
          min={1}
          max={HIGHEST_PORT}
          value={port}
          onChange={event => typePort(event.target.value)}
        />
        <label htmlFor={`${id}-level`}>{localized('Access Level')}</label>
        <select
          id={`${id}-level`}
          value={accessLevel}
          onChange={event => AppEnv.config.set('core.mcp.accessLevel', event.target.value)}
        >
          <option value="read-only">{localized('Read Only')}</option>
          <option value="read-write">{localized('Read & Write')}</option>
          <option value="read-write-send">{localized('Read, Write & Send')}</option>
        </select>
        <span>{localized('Endpoint')}</span>
        <code dir="ltr">{`http://127.0.0.1:${port}/mcp`}</code>
        <span>{localized('Bearer Token')}</span>
        <div className="token">
          <span aria-hidden="true">{'•'.repeat(16)}</span>
          <CopyButton key={token} text={token} />
          <button
            className="btn btn-small"
            title={localized('Regenerate token')}
            onClick={() => McpServerManagerStore.regenerateToken()}
          >
            <RetinaImg name="ic-refresh.png" mode={RetinaImg.Mode.ContentIsMask} />
          </button>
        </div>
      </div>
      {!isKept && (
        <div className="platform-note">
          {localized(
            'This computer offers no safe place for the token. Quenby makes a new one each time it starts, and assistants have to be added again.',
          )}
        </div>
      )}
    </Column>
  );
}
