import {
  ConfigPropContainer,
  Flexbox,
  KeyCommandsRegion,
  ScrollRegion,
  useStores,
} from 'quenby-component-kit';
import { PreferencesUIStore, isComposing, localized } from 'quenby-exports';
import { useLayoutEffect, useRef, useState, type KeyboardEvent, type RefObject } from 'react';
import { PreferencesTabsBar } from './preferences-tabs-bar';

const CONTROLS = 'input, select, textarea, button, [tabindex="0"]';

/** The tabs, and the page of the one that is selected. */
export function PreferencesRoot() {
  const { tabs, selection } = useStores([PreferencesUIStore], () => ({
    tabs: PreferencesUIStore.tabs(),
    selection: PreferencesUIStore.selection(),
  }));
  const tab = tabs.find(({ tabId }) => tabId === selection.tabId);
  const Page = tab?.componentClassFn();

  const region = useRef<HTMLDivElement>(null);
  const content = useRef<ScrollRegion>(null);
  const page = useRef<HTMLDivElement>(null);
  const [handlers] = useState(() => commandsOfMail(content));
  useLayoutEffect(() => region.current!.focus({ preventScroll: true }), []);
  useLayoutEffect(() => keepFocusIn(region.current!), []);
  useLayoutEffect(() => {
    content.current!.scrollTop = 0;
    // The page begins at its top, wherever its first control is.
    page.current!.querySelector<HTMLElement>(CONTROLS)?.focus({ preventScroll: true });
  }, [tab]);

  return (
    <KeyCommandsRegion
      ref={region}
      className="preferences-wrap"
      role="group"
      aria-label={localized('Preferences')}
      tabIndex={0}
      localHandlers={handlers}
      onKeyDown={pressKey}
      onKeyPress={keepLetter}
    >
      <Flexbox direction="row" className="preferences-layout">
        <PreferencesTabsBar tabs={tabs} selection={selection} />
        <ScrollRegion ref={content} className="preferences-content">
          <div ref={page} className="preferences-page" data-tab={tab?.tabId}>
            {Page && (
              <>
                <h1 className="preferences-page-title">{tab!.displayName}</h1>
                <ConfigPropContainer key={tab!.tabId}>
                  <Page accountId={selection.accountId} />
                </ConfigPropContainer>
              </>
            )}
          </div>
        </ScrollRegion>
      </Flexbox>
    </KeyCommandsRegion>
  );
}
PreferencesRoot.displayName = 'PreferencesRoot';

/** A control that goes away takes the focus along, and the next key would act on the mail below. */
function keepFocusIn(region: HTMLElement) {
  // Later: on its way from one control to the next, the focus is nowhere for a moment.
  const keep = () =>
    setTimeout(() => {
      if (document.activeElement === document.body) region.focus({ preventScroll: true });
    });
  region.addEventListener('focusout', keep);
  return () => region.removeEventListener('focusout', keep);
}

function pressKey(event: KeyboardEvent<HTMLElement>) {
  const target = event.target as HTMLElement;
  // The window's shortcuts would read on in the mail when a click has brought the focus there.
  if (['Enter', ' '].includes(event.key) && target.matches('button')) event.stopPropagation();

  // They leave every plain key to a field that has the focus.
  const isInField = target.matches('input, select, textarea');
  if (event.key !== 'Escape' || event.isDefaultPrevented() || !isInField) return;
  if (isComposing(event.nativeEvent)) return;
  // A text is saved when the focus leaves it.
  event.currentTarget.focus({ preventScroll: true });
  AppEnv.commands.dispatch('core:pop-sheet');
}

/** Whoever types a name beside its field would leave, begin a message or go to another mailbox. */
function keepLetter(event: KeyboardEvent) {
  if (/^\p{L}$/u.test(event.key)) event.stopPropagation();
}

const LINE = 40;

/**
 * The views of the mail are still there, below, and would act on what nobody sees. Keys that go through
 * the mail scroll the page.
 */
function commandsOfMail(content: RefObject<ScrollRegion | null>) {
  const scroll = (distance: (region: ScrollRegion) => number) => () => {
    content.current!.scrollTop += distance(content.current!);
  };
  const pageOf = ({ viewportEl }: ScrollRegion) => viewportEl!.clientHeight - LINE;
  const actions: Record<string, () => void> = {
    'core:next-item': scroll(() => LINE),
    'core:previous-item': scroll(() => -LINE),
    'core:messages-page-down': scroll(pageOf),
    'core:messages-page-up': scroll(region => -pageOf(region)),
  };
  const all = [...Object.keys(actions), ...OTHER_COMMANDS_OF_MAIL];
  return Object.fromEntries(
    all.map(command => [
      command,
      (event: Event) => {
        event.stopPropagation();
        actions[command]?.();
      },
    ]),
  );
}

const OTHER_COMMANDS_OF_MAIL = [
  'core:select-up',
  'core:select-down',
  'core:select-item',
  'core:focus-item',
  'core:focus-search',
  'core:find-in-thread',
  'core:list-page-up',
  'core:list-page-down',
  'core:remove-from-view',
  'core:gmail-remove-from-view',
  'core:remove-and-previous',
  'core:remove-and-next',
  'core:archive-item',
  'core:delete-item',
  'core:report-as-spam',
  'core:star-item',
  'core:snooze-item',
  'core:mute-conversation',
  'core:mark-as-read',
  'core:mark-as-unread',
  'core:mark-important',
  'core:mark-unimportant',
  'core:change-labels',
  'core:change-folders',
  'core:reply',
  'core:reply-new-window',
  'core:reply-all',
  'core:reply-all-new-window',
  'core:forward',
  'core:forward-new-window',
  'core:print-thread',
  'multiselect-list:select-all',
];
