import { beforeEach, expect, it, vi } from 'vitest';
import { UnloadProtocol } from './unload-protocol';

const retry = vi.fn();
const stopEngines = vi.fn();
const reportError = vi.fn();
let protocol: UnloadProtocol;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  vi.stubGlobal('AppEnv', { reportError });
  protocol = new UnloadProtocol(retry);
  protocol.addReadyToUnloadCallback(stopEngines);
});

it('waits for all that have begun to work, and then asks everybody again', () => {
  const finish: (() => void)[] = [];
  let isSaved = false;
  protocol.addUnloadCallback(() => true);
  for (let drafts = 0; drafts < 2; drafts++) {
    protocol.addUnloadCallback(done => {
      finish.push(done);
      return isSaved;
    });
  }
  expect(protocol.runUnloadCallbacks()).toBe(false);
  finish[0]!();
  finish[0]!(); // said twice
  vi.runAllTimers();
  expect(retry).not.toHaveBeenCalled();
  isSaved = true;
  finish[1]!();
  expect(stopEngines).toHaveBeenCalledOnce();
  vi.runAllTimers();
  expect(retry).toHaveBeenCalledOnce();
  expect(protocol.runUnloadCallbacks()).toBe(true);
  expect(stopEngines).toHaveBeenCalledTimes(2);
});

it('is not held up by callbacks that say nothing, fail, or have gone', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const forgotten = vi.fn(() => false);
  protocol.addUnloadCallback(() => undefined as never);
  protocol.addUnloadCallback(() => {
    throw new Error('broken');
  });
  protocol.addUnloadCallback(forgotten);
  protocol.removeUnloadCallback(forgotten);
  expect(protocol.runUnloadCallbacks()).toBe(true);
  expect(warn).toHaveBeenCalledOnce();
  expect(reportError).toHaveBeenCalledWith(new Error('broken'));
  expect(forgotten).not.toHaveBeenCalled();
});
