/** Every window but the main one begins here; the spare one waits for its purpose. */
import { AppEnvConstructor } from '../environment/app-env';
import { atFirstFocus } from '../environment/first-focus';
import '../utils/promise-extensions';

new AppEnvConstructor().startSecondaryWindow();
atFirstFocus(() => document.body.focus());
