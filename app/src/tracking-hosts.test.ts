/*
 * Feeds single URLs to `isTrackingHost`, which compares the parsed host with a list.
 */
import { describe, expect, it } from 'vitest';
import { TrackingHosts } from './tracking-hosts';

describe('TrackingHosts.isTrackingHost', () => {
  it.each([
    ['https://link.kestova.example/open/1', true],
    ['https://LINK-STAGING.kestova.example/link/1', true],
    ['http://n1.pellamy.example/open/1', true],
    ['http://127.0.0.1:5101/open/1', true],
    ['http://127.0.0.1/open/1', false],
    ['https://notpellamy.example/open/1', false], // ends in the same letters only
    ['/open/1', false],
  ])('%s: %s', (url, isTracking) => {
    expect(TrackingHosts.isTrackingHost(url)).toBe(isTracking);
  });
});
