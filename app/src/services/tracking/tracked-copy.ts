import { Contact } from '../../flux/models/contact';
import type { Message } from '../../flux/models/message';
import type { TrackedText } from '../../flux/models/send-schedule';
import { applyExtensionTransforms } from '../../flux/tasks/outgoing-body';
import { sha256 } from '../content-key';
import { encodedAddress } from './tracking-addresses';
import { TRACKING_SETTING, trackingAvailable } from './tracking-settings';

/** A body in which each recipient's address can be put in later, by whoever sends it. */
export interface TrackedCopy {
  /** None when there is nothing in the draft to track: then everybody gets the same. */
  readonly tracked?: TrackedText;
  /** What the plug-ins then keep on the draft, by plug-in id. */
  readonly metadata: Readonly<Record<string, object>>;
}

/** Nobody's. Its encoded form has only letters and digits, so that it reads the same in an address. */
const PLACEHOLDER_ADDRESS = 'recipient@any.invalid';
export const TRACKED_PLACEHOLDER = encodedAddress(PLACEHOLDER_ADDRESS);
const MAX_TRACKED_BYTES = 200 * 1024;

/** In bytes. */
const MOST_FOR_ALL_READERS = 50_000_000;

/** Each reader of a marked message gets a letter of their own, and with it all files. */
export function isTooLargeToTrack(draft: Message): boolean {
  const readers = draft.participants({ includeFrom: false, includeBcc: true });
  const size = draft.files.reduce((sum, file) => sum + file.size, 0);
  return readers.length * size > MOST_FOR_ALL_READERS;
}

/** None when that would be too much to send. */
export async function renderTrackedCopy(draft: Message): Promise<TrackedCopy | null> {
  if (isTooLargeToTrack(draft)) return null;
  const copy = draft.clone();
  const placeholder = new Contact({ email: PLACEHOLDER_ADDRESS, name: '' });
  const template = applyExtensionTransforms(copy, placeholder);
  if (!template.includes(TRACKED_PLACEHOLDER)) return { metadata: {} };
  if (new TextEncoder().encode(template).length > MAX_TRACKED_BYTES) return null;

  const metadata: Record<string, object> = {};
  for (const pluginId of Object.keys(TRACKING_SETTING)) {
    const value = copy.metadataForPluginId(pluginId);
    if (value && trackingAvailable(pluginId)) metadata[pluginId] = value;
  }
  const bodySha256 = await sha256(draft.body ?? '');
  if (bodySha256 === null) return null;
  return { tracked: { template, placeholder: TRACKED_PLACEHOLDER, bodySha256 }, metadata };
}
