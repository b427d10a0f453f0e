import { act, type ReactNode } from 'react';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { mailChangesIn, type MailChanges } from '../../../testing/mail-changes';
import { PageInProcess, eventually, removePagePrograms } from '../../../testing/page-in-process';
import { stubDocument } from '../../../testing/stub-document';
import type { Label as LabelModel } from '../flux/models/label';
import type { Thread as ThreadModel } from '../flux/models/thread';
import type { ChangeLabelsTask } from '../flux/tasks/change-labels-task';

let page: PageInProcess;
let mail: MailChanges;
let Label: typeof LabelModel;
let Thread: typeof ThreadModel;
let render: (typeof import('../../../testing/render'))['render'];
let widgets: typeof import('./mail-label-set') &
  typeof import('./mail-important-icon') &
  typeof import('./account-color-bar');
const queued: ChangeLabelsTask[] = [];

beforeAll(async () => {
  const account = {
    id: 'ann',
    provider: 'gmail',
    emailAddress: 'ann@example.org',
    __cls: 'Account',
  };
  const other = { id: 'ben', provider: 'imap', emailAddress: 'ben@example.org', __cls: 'Account' };
  page = await PageInProcess.open({ settings: { accounts: [account, other] } });
  const { quenbyHost } = window;
  vi.stubGlobal('window', Object.assign(stubDocument().defaultView!, { quenbyHost }));
  vi.stubGlobal('navigator', window.navigator);
  const { CommandRegistry } = await import('../registries/command-registry');
  Object.assign(AppEnv, { commands: new CommandRegistry(), savedState: {} });
  ({ render } = await import('../../../testing/render'));
  ({ Label } = await import('../flux/models/label'));
  ({ Thread } = await import('../flux/models/thread'));
  widgets = {
    ...(await import('./mail-label-set')),
    ...(await import('./mail-important-icon')),
    ...(await import('./account-color-bar')),
  };
  const { Actions } = await import('../flux/actions');
  Actions.queueTask.listen(task => queued.push(task as ChangeLabelsTask));
  mail = await mailChangesIn(page);
  mail.persist(...['inbox', 'important', 'sent', 'Work', 'Zoo'].map(name => label(name)));
  const { Folder } = await import('../flux/models/folder');
  const important = { id: 'b', accountId: 'ben', path: '[Gmail]/Important', role: 'important' };
  mail.persist(new Folder(important));
  const { CategoryStore } = await import('../flux/stores/category-store');
  await eventually(() => expect(CategoryStore.categories()).toHaveLength(6));
});
afterAll(async () => {
  mail.close();
  await page.close();
  await removePagePrograms();
});

const ROLES = ['inbox', 'important', 'sent'];
const label = (name: string, path = name) =>
  new Label({ id: name, accountId: 'ann', path, role: ROLES.includes(name) ? name : '' });
const thread = (id: string, ...names: string[]) =>
  new Thread({ id, accountId: 'ann', labels: names.map(name => label(name)) });
const draw = (node: ReactNode) => {
  const drawn = render(node);
  const texts = () =>
    [...drawn.container.querySelectorAll('.mail-label')].map(({ textContent }) => textContent);
  return { ...drawn, texts };
};
const changes = () =>
  queued
    .splice(0)
    .map(({ threads, threadIds, labelsToAdd, labelsToRemove }: any) => [
      (threadIds ?? threads.map(({ id }: ThreadModel) => id)).join(),
      ...[labelsToAdd, labelsToRemove].map(labels => labels.map(({ id }: LabelModel) => id).join()),
    ]);

it('shows the labels that say something here', () => {
  const { MailLabelSet } = widgets;
  const shown = thread('t', 'Zoo', 'inbox', 'sent', 'important', 'Work', 'unknown');
  expect(draw(<MailLabelSet thread={shown} />).texts()).toEqual(['Work', 'Zoo']);
  expect(draw(<MailLabelSet thread={shown} includeCurrentCategories />).texts()).toEqual([
    ...['inbox', 'Work', 'Zoo'],
  ]);
});

it('shows the new name of a label', () => {
  const { MailLabelSet } = widgets;
  const renamed = thread('t');
  renamed.labels = [label('Work', 'Jobs')];
  expect(draw(<MailLabelSet thread={renamed} />).texts()).toEqual(['Jobs']);
});

it('removes a label from the conversation that is shown, not from the one before', () => {
  const { MailLabelSet } = widgets;
  const { container, draw: drawAnew } = draw(
    <MailLabelSet removable thread={thread('one', 'Zoo')} />,
  );
  drawAnew(<MailLabelSet removable thread={thread('two', 'Zoo')} />);
  act(() => container.querySelector<HTMLElement>('.x')!.click());
  expect(changes()).toEqual([['two', '', 'Zoo']]);
});

it('marks a conversation as important, and takes the mark away', () => {
  const { MailImportantIcon } = widgets;
  const { container, draw: drawAnew } = draw(<MailImportantIcon thread={thread('one', 'Zoo')} />);
  const icon = () => container.querySelector<HTMLElement>('.mail-important-icon')!;
  expect(icon().title).toBe('Mark as Important');
  act(() => icon().click());
  drawAnew(<MailImportantIcon thread={thread('two', 'important')} />);
  expect(icon().className).toBe('mail-important-icon enabled active');
  act(() => icon().click());
  expect(changes()).toEqual([
    ['one', 'important', ''],
    ['two', '', 'important'],
  ]);
  // Another account has a mere folder for it.
  drawAnew(<MailImportantIcon thread={new Thread({ id: 'three', accountId: 'ben' })} />);
  expect(icon()).toBeNull();
  drawAnew(<MailImportantIcon thread={thread('two', 'important')} />);
  act(() => void AppEnv.config.set('core.workspace.showImportant', false));
  expect(icon()).toBeNull();
});

it('tells accounts apart by their colours', () => {
  const { AccountColorRail } = widgets;
  const { container, draw: drawAnew } = draw(<AccountColorRail accountId="ann" />);
  const rail = container.firstElementChild as HTMLElement;
  expect([rail.title, rail.style.backgroundColor]).toEqual([
    'ann@example.org',
    'rgb(63, 157, 117)',
  ]);
  drawAnew(<AccountColorRail accountId="ben" />);
  expect([rail.title, rail.style.backgroundColor]).toEqual([
    'ben@example.org',
    'rgb(74, 144, 217)',
  ]);
});
