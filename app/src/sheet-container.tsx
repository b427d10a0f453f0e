import { useEffect, useState } from 'react';
import { WorkspaceStore } from './flux/stores/workspace-store';
import { ComponentRegistry } from './registries/component-registry';

const shown = () =>
  ComponentRegistry.findComponentsMatching({ location: WorkspaceStore.Location.Center });

/** The whole interface of a window. So far it shows what belongs to the centre. */
export function SheetContainer() {
  const [components, setComponents] = useState(shown);
  useEffect(() => ComponentRegistry.listen(() => setComponents(shown())), []);
  return components.map(Component => <Component key={Component.displayName} />);
}
