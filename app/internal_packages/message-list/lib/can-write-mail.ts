import { ComponentRegistry } from 'quenby-exports';

/** Answers need something to be written in: without a composer their buttons would do nothing. */
export function canWriteMail(): boolean {
  return ComponentRegistry.findComponentsMatching({ role: 'Composer' }).length > 0;
}
