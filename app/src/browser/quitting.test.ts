/*
 * Checks when Quitting ends the program at once, when it leaves that to quitAfterMail, and when it
 * asks the person first. The host, the window manager and the pages are fakes, so a test plays the
 * page by calling answer and noteForm, and the desktop by calling logOut. These three are set
 * while prepare builds a Quitting, so prepare or begin has to come first. Timers are fake too,
 * which lets a test pass over waiting times.
 */
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { DepartingMail } from '../platform/application-requests';
import type { Application } from './application';
import { Quitting } from './quitting';

const quit = vi.fn();
const quitAfterMail = vi.fn();
const messageBox = vi.fn();
const sendToAllWindows = vi.fn();
const main = { isLoaded: () => true, sendMessage: vi.fn(), show: vi.fn() };
const form = { focus: vi.fn() };
let answer: (mail: DepartingMail) => void;
let noteForm: (isUnsaved: boolean) => void;
let windowsInSight: number;
let logOut: () => void;

// Stands in for the real channels and keeps the handlers that Quitting registers. Any channel
// other than the one for departing mail is taken for the report about unsaved forms.
vi.mock('./client-pages', () => ({
  ClientPages: class {
    hear(channel: string, heard: (window: unknown, detail: unknown) => void) {
      if (channel === 'application:departing-mail') answer = mail => heard(null, mail);
      else noteForm = isUnsaved => heard(form, isUnsaved);
    }
  },
}));

const prepare = (more = {}) => {
  const windowManager = {
    get: () => main,
    getVisibleWindowCount: () => windowsInSight,
    focusedWindow: () => undefined,
    quitAfterMail,
    sendToAllWindows,
  };
  const parts = { quit, dialogs: { messageBox }, windows: [form] };
  const host = Object.assign(new EventEmitter(), parts);
  logOut = () => host.emit('session-ends');
  // What a test passes in more comes last and so can override the fakes.
  return new Quitting({ host, windowManager, ...more } as unknown as Application);
};
const begin = (more = {}) => {
  const quitting = prepare(more);
  quitting.begin();
  return quitting;
};

beforeEach(() => {
  // Also forgets the answer set for messageBox, so a test that expects a question has to set its
  // own.
  vi.resetAllMocks();
  vi.useFakeTimers();
  windowsInSight = 1;
});
afterEach(() => vi.useRealTimers());

// With mail held up or unsaved, button 0 keeps the program running and button 1 quits. The other
// two rows ask nothing, so their button does not matter.
it.each<[mail: DepartingMail, button: number, quits: number, waits: number]>([
  ['none', 0, 1, 0],
  ['leaving', 0, 0, 1],
  ['held-up', 0, 0, 0],
  ['held-up', 1, 1, 0],
  ['unsaved', 0, 0, 0],
  ['unsaved', 1, 1, 0],
])('with mail that is %s, and button %i pressed', async (mail, response, quits, waits) => {
  messageBox.mockResolvedValue({ response });
  begin();
  // Nothing ends before the page has told how its mail stands.
  expect(quit).not.toHaveBeenCalled();
  answer(mail);
  await vi.runAllTimersAsync();
  expect(messageBox).toHaveBeenCalledTimes(['held-up', 'unsaved'].includes(mail) ? 1 : 0);
  expect([quit, quitAfterMail].map(act => act.mock.calls.length)).toEqual([quits, waits]);
});

it('tells whoever believes that a message has left when it could not', async () => {
  messageBox.mockResolvedValue({ response: 0 });
  begin();
  answer('leaving');
  // The first argument of quitAfterMail is what it calls when the mail could not leave. The main
  // window then comes back with a question, and button 0 keeps the program.
  const [giveUp] = quitAfterMail.mock.calls[0]!;
  giveUp();
  await vi.runAllTimersAsync();
  expect([main.show, messageBox, quit].map(act => act.mock.calls.length)).toEqual([1, 1, 0]);
});

it('waits for no page that stands still, and for nobody who quits once more', () => {
  const quitting = begin();
  // The page never answers here, so the quit comes from a timer that runs out.
  vi.runAllTimers();
  expect(quit).toHaveBeenCalledTimes(1);
  quitting.begin();
  answer('leaving');
  // With mail still leaving and no window in sight, a further request quits without another
  // answer.
  windowsInSight = 0;
  quitting.begin();
  expect(quit).toHaveBeenCalledTimes(2);
});

it('starts anew without waiting', () => {
  begin({ isRelaunching: true });
  expect(quit).toHaveBeenCalledOnce();
});

it('asks before what was typed into a form goes with the program', async () => {
  const quitting = begin();
  answer('none');
  expect(quit).toHaveBeenCalledTimes(1);
  noteForm(true);
  // The buttons mean the reverse of those for mail: 1 stays, so the count remains at 1, and 0 goes
  // on, so it reaches 2 once the page has answered.
  for (const [response, quits] of [
    [1, 1],
    [0, 2],
  ]) {
    messageBox.mockResolvedValue({ response });
    quitting.begin();
    // Lets the promise of the message box settle without moving the clock, since running all
    // timers would also end the wait for the page and quit.
    await vi.advanceTimersByTimeAsync(0);
    if (response === 0) answer('none');
    expect(quit).toHaveBeenCalledTimes(quits!);
  }
  noteForm(false);
  quitting.begin();
  answer('none');
  expect([quit, messageBox].map(act => act.mock.calls.length)).toEqual([3, 2]);
});

describe('when the person logs out', () => {
  it.each<[mail: DepartingMail, quits: number, waits: number]>([
    ['none', 1, 0],
    ['leaving', 0, 1],
    ['held-up', 1, 0],
    ['unsaved', 1, 0],
  ])('asks nothing, with mail that is %s', (mail, quits, waits) => {
    prepare();
    // An unsaved form would bring up a question on an ordinary quit; here it must not.
    noteForm(true);
    logOut();
    expect(sendToAllWindows).toHaveBeenCalledWith('save-drafts', {});
    answer(mail);
    expect([quit, quitAfterMail].map(act => act.mock.calls.length)).toEqual([quits, waits]);
    expect(messageBox).not.toHaveBeenCalled();
    // Not every desktop waits until nothing can be taken back any more.
    expect(main.sendMessage.mock.calls.flat().includes('send-held-mail')).toBe(waits > 0);
  });

  it('waits for mail also right after "Quit", and only for as long as the desktop does', () => {
    begin();
    answer('leaving');
    // After an ordinary quit this would end the program at the next request, yet a logout still
    // waits for the mail.
    windowsInSight = 0;
    logOut();
    answer('leaving');
    expect(quit).not.toHaveBeenCalled();
    vi.advanceTimersByTime(85_000);
    expect(quit).toHaveBeenCalledTimes(1);
    // Once that time is over, another logout quits without any answer.
    logOut();
    expect(quit).toHaveBeenCalledTimes(2);
  });
});
