import { useState } from 'react';
import type { Template } from './template-store';

export interface SelectedPlace {
  readonly name: string;
  readonly index: number;
  /** The person wants to delete it, and may still be asked. */
  readonly isLeaving?: boolean;
}

/** Where the selection is after the list has changed: on the same template, or on a neighbour. */
export function placeIn(
  templates: readonly Pick<Template, 'name'>[],
  { name, index, isLeaving }: SelectedPlace,
): SelectedPlace | null {
  const present = templates.findIndex(template => template.name === name);
  if (present !== -1) return { name, index: present, isLeaving };
  const next = Math.max(0, isLeaving ? index - 1 : index);
  const neighbour = templates[next];
  return neighbour ? { name: neighbour.name, index: next } : null;
}

export function useSelectedPlace(templates: readonly Template[]) {
  const [place, select] = useState<SelectedPlace | null>(null);
  const current = place && placeIn(templates, place);
  if (place && (place.name !== current?.name || place.index !== current.index)) select(current);
  return [current, select] as const;
}
