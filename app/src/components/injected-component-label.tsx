/*
 * Writes a matching descriptor and the types of the exposed props as one line of text, such as '
 * role: Header (list:<Array>)'.
 */
import type { ComponentDescriptor } from '../registries/component-registry';

export interface InjectedComponentLabelProps {
  readonly matching: ComponentDescriptor;
  /** What the components of that place are given. */
  readonly [exposed: string]: unknown;
}

/** Names a place for packages, for whoever looks for it. */
export function InjectedComponentLabel({ matching, ...exposed }: InjectedComponentLabelProps) {
  const place = Object.entries(matching).map(([key, value]) => `${key}: ${textOf(key, value)}`);
  const given = Object.entries(exposed).map(([key, value]) => `${key}:<${typeNameOf(value)}>`);
  return (
    <span className="name">
      {` ${place.join(', ')}${given.length > 0 ? ` (${given.join(', ')})` : ''}`}
    </span>
  );
}
InjectedComponentLabel.displayName = 'InjectedComponentLabel';

function textOf(key: string, value: any): string {
  // A location is an object, and String would make '[object Object]' of it.
  if (key === 'location') return value.id;
  if (key === 'locations') return value.map(({ id }: { id: string }) => id).join();
  return String(value);
}

function typeNameOf(value: any): string {
  // 0 and '' are falsy and fall through to typeof. null needs its own word, as typeof calls it
  // 'object'.
  return (value && value.constructor?.name) || (value === null ? 'null' : typeof value);
}
