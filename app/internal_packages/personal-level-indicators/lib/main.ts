import { ComponentRegistry } from 'quenby-exports';
import { PersonalLevelIcon } from './personal-level-icon';

export function activate(): void {
  ComponentRegistry.register(PersonalLevelIcon, { role: 'ThreadListIcon' });
}

export function deactivate(): void {
  ComponentRegistry.unregister(PersonalLevelIcon);
}
