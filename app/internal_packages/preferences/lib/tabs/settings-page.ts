import type { ConfigLike } from 'quenby-component-kit';
import type { SchemaNode } from 'quenby-exports';

/** What every page of the preferences is given. */
export interface SettingsPageProps {
  readonly config: ConfigLike;
  /** Of everything below "core". */
  readonly configSchema: SchemaNode;
}
