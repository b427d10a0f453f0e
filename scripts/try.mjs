/**
 * Opens the client on a private mail server, after installing and building what that takes. With
 * `--browser` it runs the service for browsers there instead, with `--gmail` the server plays Gmail, and
 * `--megabits 1` has all mail come and go at one megabit a second.
 */
import { parseArgs } from 'node:util';
import { installNpmPackages } from './npm-packages.mjs';
import { dist, giveUp } from './project.mjs';
import { needs } from './system-packages.mjs';

const { values } = parseArgs({
  options: {
    messages: { type: 'string', default: '600' },
    browser: { type: 'boolean' },
    gmail: { type: 'boolean' },
    megabits: { type: 'string', default: 'Infinity' },
  },
});
const messages = Number(values.messages);
if (!Number.isInteger(messages) || messages < 0) {
  giveUp('How many messages? For example: npm run try -- --messages 20000');
}
const megabits = Number(values.megabits);
if (!(megabits > 0)) giveUp('How fast is the line? For example: npm run try -- --megabits 0.5');

const opensWindow = !values.browser || process.env.DISPLAY;
await installNpmPackages(opensWindow ? [...needs.window, ...needs.tests] : needs.tests);
const { buildAll } = await import('./build.mjs');
await buildAll();

await import('./typescript.mjs');
const trial = { program: dist, messages, isGmail: values.gmail, megabits };
if (values.browser) {
  const { openBrowserTrial } = await import('../testing/trial/browser-trial.ts');
  await openBrowserTrial(trial);
} else {
  const { openTrial } = await import('../testing/trial/trial.ts');
  await openTrial(trial);
}
