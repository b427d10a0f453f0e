/*
 * Checks that the questions about a schedule get the same answers from both forms, the one read
 * through the draft and the one found in its raw metadata.
 */
import { expect, it } from 'vitest';
import { Message } from './message';
import { PluginMetadata } from './plugin-metadata';
import * as Schedules from './send-schedule';

const soon = Math.floor(Date.now() / 1000) + 60;
/**
 * A minute ago, as `soon` is a minute ahead: wide enough that a slow run does not change the
 * answers.
 */
const past = soon - 120;

it.each([
  [null, []],
  [{ expiration: null }, []],
  [{ expiration: soon }, ['isScheduled']],
  [{ expiration: past }, ['isScheduled', 'isDue']],
  [{ expiration: soon, isUndoSend: true }, ['isScheduled', 'isHeld']],
  [{ expiration: past, isUndoSend: true }, ['isScheduled', 'isHeld', 'isDue']],
  [{ expiration: null, isUndoSend: true }, ['isTakenBack']],
  [{ sendFailed: true, error: 'No.' }, []],
] as const)('says the same of %j as a draft keeps it and as it is read', (value, expected) => {
  const metadata = new PluginMetadata({ pluginId: Schedules.SEND_LATER, value });
  const draft = new Message({ pluginMetadata: [metadata] });
  const read = Schedules.scheduleOf(draft);
  const stored = Schedules.storedSchedule(draft.pluginMetadata);
  for (const schedule of [read, stored]) {
    const questions = ['isScheduled', 'isHeld', 'isDue', 'isTakenBack'] as const;
    // The filter keeps the order of `questions`, so each expected list above must follow it too.
    expect(questions.filter(question => Schedules[question](schedule))).toEqual(expected);
  }
});
