/** One person with a place: also a server of one's own that has no dot in its name. */
const ADDRESS = /^[^\s@<>()[\],;:"\\]+@[^\s@<>(),;"\\]+$/;

/** Whether a forward can leave for it. The person may not have typed all of it yet. */
export function isForwardAddress(value: string): boolean {
  return ADDRESS.test(value.trim());
}
