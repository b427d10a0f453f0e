import type { ComponentType } from 'react';
import { QuenbyStore } from '../global/quenby-store';
import { debounced } from '../utils/debounce';

/** A slot of the window's layout. Locations are compared by identity. */
export interface Location {
  readonly id: string;
}

/** What a component's class says about itself to those who show it. */
export interface ComponentFacts {
  readonly displayName?: string;
  /** False for a component that leaves its failures to the view around it. */
  readonly containerRequired?: boolean;
  /**
   * How wide its column can be, in pixels, and how wide it is until somebody drags its edge. That may also be a
   * length of style sheets, which follows the window.
   */
  readonly containerStyles?: {
    readonly minWidth?: number;
    readonly maxWidth?: number;
    readonly width?: number | string;
  };
}

export type RegisteredComponent = ComponentType<any> & ComponentFacts;

/** Where a component belongs, or which components somebody asks for. */
export interface ComponentDescriptor {
  readonly location?: Location;
  readonly locations?: readonly Location[];
  readonly mode?: string;
  readonly modes?: readonly string[];
  /** Named places inside the views, such as "Composer:ActionButton". */
  readonly role?: string;
  readonly roles?: readonly string[];
}

interface Places {
  readonly locations?: readonly Location[];
  readonly modes?: readonly string[];
  readonly roles?: readonly string[];
}

interface Entry extends Places {
  readonly component: RegisteredComponent;
}

/** Packages register many components in a row, and all views ask again after each notice. */
const TRIGGER_AFTER_MS = 16;

/** Which components the packages have put where, so that views can show them without knowing them. */
class ComponentRegistryStore extends QuenbyStore<[ComponentRegistryStore?]> {
  private readonly entries = new Map<string, Entry>();
  /** What was asked since the last change. */
  private readonly answers = new Map<string, readonly RegisteredComponent[]>();
  private areRegionsShown = false;
  private readonly triggerSoon = debounced(TRIGGER_AFTER_MS, () => this.trigger(this));

  register(component: RegisteredComponent, descriptor: ComponentDescriptor): this {
    if ((component as { view?: unknown } | undefined)?.view) {
      console.warn(
        'Ignoring component trying to register with old CommandRegistry.register syntax',
      );
      return this;
    }
    const operation = 'ComponentRegistry.register()';
    if (!descriptor)
      throw new Error(`${operation} requires \`options\` that describe the component`);
    if (!component) throw new Error(`${operation} requires a component`);
    const { displayName } = component;
    if (!displayName) throw new Error(`${operation} requires that the component has a displayName`);
    const places = pluralized(descriptor);
    if (!places.roles && !places.locations) {
      throw new Error(`${operation} requires \`role\` or \`location\``);
    }
    const former = this.entries.get(displayName);
    if (former && former.component !== component) {
      throw new Error(
        `${operation}: A different component was already registered with the name ${displayName}`,
      );
    }
    this.answers.clear();
    this.entries.set(displayName, { component, ...places });
    this.triggerSoon();
    return this;
  }

  unregister(component: RegisteredComponent): void {
    if (typeof component === 'string') {
      throw new Error('ComponentRegistry.unregister() must be called with a component.');
    }
    this.answers.clear();
    this.entries.delete(component.displayName!);
    this.triggerSoon();
  }

  findComponentByName(name: string): RegisteredComponent | undefined {
    return this.entries.get(name)?.component;
  }

  /** In the order of their registration. The list belongs to the caller. */
  findComponentsMatching(descriptor: ComponentDescriptor): RegisteredComponent[] {
    if (!descriptor) {
      throw new Error('ComponentRegistry.findComponentsMatching called without descriptor');
    }
    const wanted = pluralized(descriptor);
    if (!wanted.locations && !wanted.modes && !wanted.roles) {
      throw new Error('ComponentRegistry.findComponentsMatching called with an empty descriptor');
    }
    const key = JSON.stringify(wanted);
    let found = this.answers.get(key);
    if (!found) {
      found = [...this.entries.values()]
        .filter(entry => matches(entry, wanted))
        .map(entry => entry.component);
      this.answers.set(key, found);
    }
    return [...found];
  }

  /** For whoever looks for the place of a component: each is then outlined. */
  toggleComponentRegions(): void {
    this.areRegionsShown = !this.areRegionsShown;
    this.trigger(this);
  }

  showComponentRegions(): boolean {
    return this.areRegionsShown;
  }
}

export const ComponentRegistry = new ComponentRegistryStore();

function matches(entry: Entry, { locations, modes, roles }: Places): boolean {
  if (modes && entry.modes && !overlap(modes, entry.modes)) return false;
  if (locations && !overlap(locations, entry.locations)) return false;
  return !roles || overlap(roles, entry.roles);
}

function overlap<Item>(some: readonly Item[], others: readonly Item[] = []): boolean {
  return some.some(item => others.includes(item));
}

function pluralized(descriptor: ComponentDescriptor): Places {
  const { location, mode, role } = descriptor;
  return {
    locations: location ? [location] : descriptor.locations,
    modes: mode ? [mode] : descriptor.modes,
    roles: role ? [role] : descriptor.roles,
  };
}
