const samples = new Map<string, object>();

/**
 * Of a component's properties, those that an element of this kind understands. Tables hand everything
 * down to their rows and cells, and these hand the rest to their element.
 */
export function elementAttributes(tag: string, properties: object): object {
  let sample = samples.get(tag);
  if (!sample) samples.set(tag, (sample = document.createElement(tag)));
  const isKnown = (name: string) =>
    /^(data|aria)-/.test(name) ||
    name === 'onDoubleClick' ||
    name in sample ||
    name.replace(/Capture$/, '').toLowerCase() in sample;
  return Object.fromEntries(Object.entries(properties).filter(([name]) => isKnown(name)));
}
