import type { Config } from '../config/config';

/** How many of the steps the settings have behind them. Those of a new person begin without any, too. */
const STEPS_DONE = 'core.migrationSteps';

/** Each happens once, so that whoever turns it back has the last word. New ones come at the end. */
const STEPS: readonly ((config: Config) => void)[] = [warnOfForeignReplies];

/** Brings the settings of an earlier version into today's form, before anything reads them. */
export class ConfigMigrator {
  constructor(readonly config: Config) {}

  migrate(): void {
    const done: number = this.config.get(STEPS_DONE) ?? 0;
    if (done >= STEPS.length) return;
    for (const step of STEPS.slice(done)) step(this.config);
    this.config.set(STEPS_DONE, STEPS.length);
  }
}

/** The first settings used to switch it off, and no page offers to switch it on. */
function warnOfForeignReplies(config: Config): void {
  const disabled: readonly string[] = config.get('core.disabledPackages') ?? [];
  const others = disabled.filter(name => name !== 'phishing-detection');
  if (others.length < disabled.length) config.set('core.disabledPackages', others);
}
