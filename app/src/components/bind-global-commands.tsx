import { useLayoutEffect, type PropsWithChildren } from 'react';
import type { CommandHandlers } from '../registries/command-registry';

export interface BindGlobalCommandsProps extends PropsWithChildren {
  /** Those of the first time stay. For others, give the component another key. */
  readonly commands: CommandHandlers;
}

/** Listens to commands while its content is there, wherever the focus is. */
export function BindGlobalCommands({ commands, children }: BindGlobalCommandsProps) {
  useLayoutEffect(() => {
    const binding = AppEnv.commands.add(document.body, commands);
    return () => binding.dispose();
  }, []);
  return children;
}
BindGlobalCommands.displayName = 'BindGlobalCommands';
