/** Every window but the main one begins here; the spare one waits for its purpose. */
import './utils/promise-extensions';
import { AppEnvConstructor } from './app-env';
import { atFirstFocus } from './environment/first-focus';

new AppEnvConstructor().startSecondaryWindow();
atFirstFocus(() => document.body.focus());
