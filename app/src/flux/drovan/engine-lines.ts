import { withoutSecrets, type SecretOwners } from '../../utils/secret-stripping';
import type { Delta } from '../models/engine-protocol';

/** What the engine prints while it waits for the client. */
const PROMPT = 'Waiting for';

/** The message in a line of an engine's output; null for everything that is none. */
export function deltaIn(line: string, secrets: SecretOwners): Delta | null {
  if (line === '' || line.startsWith(PROMPT)) return null;
  const shown = () => withoutSecrets(line, secrets);
  if (!line.startsWith('{')) {
    console.log(`Sync worker sent non-JSON formatted message: ${shown()}`);
    return null;
  }
  let delta: Partial<Delta>;
  try {
    delta = JSON.parse(line);
  } catch (error) {
    console.log(`Sync worker sent non-JSON formatted message: ${shown()}. ${error}`);
    return null;
  }
  if (!delta.modelJSONs || !delta.type || !delta.modelClass) {
    console.log(`Sync worker sent a JSON formatted message with unexpected keys: ${shown()}`);
    return null;
  }
  return delta as Delta;
}
