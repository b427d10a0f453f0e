import type { Service } from '../service';

/** Whoever runs the service wants codes from everybody, and this person has none yet. */
export function lacksSecondFactor({ settings, secondFactors }: Service, personId: string): boolean {
  return settings.needsSecondFactor && !secondFactors.has(personId);
}
