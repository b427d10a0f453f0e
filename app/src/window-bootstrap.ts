/** The main window begins here. */
import './utils/promise-extensions';
import { AppEnvConstructor } from './app-env';
import { atFirstFocus } from './environment/first-focus';

new AppEnvConstructor().startRootWindow();
atFirstFocus(() => document.getElementById('sheet-container')?.focus());
