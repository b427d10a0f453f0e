/**
 * Whether all requests of the page go through one connection, as far as it knows. Otherwise browsers open six
 * to a site, and each stream takes one away from everything else.
 */
export function sharesOneConnection(): boolean {
  const answers = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const last = answers.findLast(
    ({ name, nextHopProtocol }) => nextHopProtocol && name.startsWith(`${location.origin}/`),
  );
  return /^h[23]/.test(last?.nextHopProtocol ?? '');
}
