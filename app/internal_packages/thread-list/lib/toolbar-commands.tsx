import { useTopSheetCheck } from 'quenby-exports';
import { BindGlobalCommands } from 'quenby-component-kit';
import { useLayoutEffect, useRef, type PropsWithChildren } from 'react';

interface ToolbarCommandsProps extends PropsWithChildren {
  readonly commands: Readonly<Record<string, () => void>>;
}

/** Shortcuts that act on what a toolbar acts on, wherever the focus is. */
export function ToolbarCommands({ commands, children }: ToolbarCommandsProps) {
  const isOnTop = useTopSheetCheck();
  const latest = useRef(commands);
  useLayoutEffect(() => {
    latest.current = commands;
  });
  const names = Object.keys(commands);
  const run = (name: string) => {
    // Toolbars take a moment to leave. Until then they still lie under the sheet on top.
    if (isOnTop()) latest.current[name]?.();
  };
  return (
    <>
      <BindGlobalCommands
        key={names.join()}
        commands={Object.fromEntries(names.map(name => [name, () => run(name)]))}
      />
      {/* Outside, or a button that has changed its command would be another one, without the focus. */}
      {children}
    </>
  );
}
