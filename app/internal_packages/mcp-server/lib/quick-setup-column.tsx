/*
 * Offers a button for each program that has `Platform.mcpBridge` tell it how to reach the server,
 * and shows how that went. Each program has its own status, which either replaces the label of its
 * button or goes to the one error box below. Outcomes vanish after a while, or all at once when
 * `McpServerManagerStore` triggers. A success also goes to the owner through `onAdded`; the owner
 * keeps `hasAdded`, which brings up the prompt to try.
 */
import { Platform, localized } from 'quenby-exports';
import { useEffect, useRef, useState } from 'react';
import { CopyButton } from './copy-button';
import { McpServerManagerStore } from './mcp-server-manager';
import { Column } from './section';

type Program = Platform.AssistantProgram;

interface Status {
  /** In the button's place. */
  readonly text?: string;
  /**
   * Goes below the buttons; the button itself has its usual label meanwhile.
   */
  readonly error?: string;
}

/**
 * The order of the buttons, and also the order in which errors take precedence.
 */
const PROGRAMS: readonly Program[] = ['claude-desktop', 'codex', 'claude-code'];

const MISSING: Readonly<Partial<Record<Program, string>>> = {
  'claude-desktop':
    'Claude Desktop not found on this computer. Install and start it, then try again.',
  'claude-code': 'Claude Code CLI not found on your PATH. Install it, then try again.',
};

const ADDED_MS = 3000;
const ERROR_MS = 5000;
const MISSING_MS = 6000;

/** Whether any program has been told since the page was opened. */
export interface SetupProgress {
  readonly hasAdded: boolean;
  readonly onAdded: () => void;
}

interface QuickSetupColumnProps extends SetupProgress {
  readonly port: number;
}

/** Tells other programs of this person's how to reach the server. */
export function QuickSetupColumn({ port, hasAdded, onAdded }: QuickSetupColumnProps) {
  const [statuses, setStatuses] = useState<Readonly<Partial<Record<Program, Status>>>>({});
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>());
  useEffect(() => {
    // A server that has started or stopped, or a new token, makes what was said of earlier
    // attempts out of date.
    const stopListening = McpServerManagerStore.listen(() => setStatuses({}));
    return () => {
      stopListening();
      // A timer that is still waiting would set the state of a page that is gone.
      for (const timer of timers.current) clearTimeout(timer);
    };
  }, []);

  const show = (program: Program, status: Status, forMs?: number) => {
    // Starts from the present state, not from the one last drawn: two programs may finish close
    // together, and neither may wipe out the other's status.
    setStatuses(present => ({ ...present, [program]: status }));
    // Without a time the status stays until another one replaces it.
    if (forMs === undefined) return;
    const clear = () => setStatuses(present => ({ ...present, [program]: undefined }));
    timers.current.add(setTimeout(clear, forMs));
  };
  const add = async (program: Program) => {
    // Has no time limit, so each way out below has to put another status in its place.
    if (program === 'claude-code') show(program, { text: localized('Adding…') });
    try {
      // False means that the program was not found. Other failures are thrown and show their own
      // message.
      if (await Platform.mcpBridge.addToProgram(program, port)) {
        onAdded();
        show(program, { text: localized('Added!') }, ADDED_MS);
      } else {
        show(program, { error: `Error: ${MISSING[program]}` }, MISSING_MS);
      }
    } catch (error) {
      show(program, { error: `Error: ${(error as Error).message}` }, ERROR_MS);
    }
  };

  // There is one box for all. If Claude Desktop and Claude Code both have an error, only the
  // former is seen until its status is cleared.
  const error = PROGRAMS.map(program => statuses[program]?.error).find(Boolean);
  const labels: Readonly<Record<Program, string>> = {
    'claude-desktop': localized('Add to Claude Desktop'),
    codex: localized('Add to ChatGPT Desktop'),
    'claude-code': localized('Add to Claude Code'),
  };
  return (
    <Column title={localized('Quick Setup')}>
      <div>
        {localized(
          "Add Quenby to your AI tools with one click. This writes the connection details to each tool's config file.",
        )}
      </div>
      {PROGRAMS.map(program => (
        <button key={program} className="btn add-to-program" onClick={() => void add(program)}>
          {statuses[program]?.text ?? labels[program]}
        </button>
      ))}
      {error && (
        <div className="mcp-error" role="alert">
          {error}
        </div>
      )}
      {hasAdded && <TryIt />}
    </Column>
  );
}

function TryIt() {
  // One string for both uses, so that what is copied is what was read.
  const prompt = localized(
    'Read the threads in my inbox using Quenby - what should I prioritize? Draft a reply to the most important message.',
  );
  return (
    <div className="try-it">
      <strong>{localized('Try It!')}</strong>
      <div>{prompt}</div>
      <CopyButton text={prompt} />
    </div>
  );
}
