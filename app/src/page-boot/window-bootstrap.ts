/** The main window begins here. */
import { AppEnvConstructor } from '../environment/app-env';
import { atFirstFocus } from '../environment/first-focus';
import '../utils/promise-extensions';

new AppEnvConstructor().startRootWindow();
atFirstFocus(() => document.getElementById('sheet-container')?.focus());
