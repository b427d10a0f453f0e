/*
 * Puts MovePicker among the thread toolbar buttons on activation, and takes it out on
 * deactivation.
 */
import { ComponentRegistry } from 'quenby-exports';
import { MovePicker } from './move-picker';

export function activate() {
  ComponentRegistry.register(MovePicker, { role: 'ThreadActionsToolbarButton' });
}

export function deactivate() {
  ComponentRegistry.unregister(MovePicker);
}
