// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { closeByGoingBack, followBackButton } from './back-button';

it('closes what was opened last, and keeps no step back for what has closed by itself', async () => {
  const open = new Set<string>();
  /** Returns the thing's own button. */
  const show = (name: string) => {
    open.add(name);
    const close = () => {
      open.delete(name);
      hasClosed();
    };
    const hasClosed = closeByGoingBack(close);
    return close;
  };
  const steps = (count: number) => vi.waitFor(() => expect(history.state?.open ?? 0).toBe(count));
  let isStaying = true;
  followBackButton(() => isStaying);

  const closeConversation = show('conversation');
  await steps(1);
  show('draft');
  await steps(2);
  history.back();
  await vi.waitFor(() => expect([...open]).toEqual(['conversation']));
  closeConversation();
  const closeNext = show('next conversation');
  await steps(1);
  closeNext();
  await steps(0);
  const closeQuestion = show('question');
  await steps(1);
  isStaying = false;
  closeQuestion();
  await new Promise(resolve => setTimeout(resolve, 50));
  await steps(1);
  isStaying = true;
  show('menu')();
  await steps(0);
  history.forward();
  await new Promise(resolve => addEventListener('popstate', resolve, { once: true }));
  await steps(0);
});
