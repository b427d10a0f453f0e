import {
  ConfigPropContainer,
  Flexbox,
  KeyCommandsRegion,
  ScrollRegion,
  useStores,
} from 'quenby-component-kit';
import { PreferencesUIStore } from 'quenby-exports';
import { useLayoutEffect, useRef, type KeyboardEvent } from 'react';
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
      tabIndex={0}
      localHandlers={commandsOfMail}
      onKeyDown={pressKey}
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
  // A text is saved when the focus leaves it.
  event.currentTarget.focus({ preventScroll: true });
  AppEnv.commands.dispatch('core:pop-sheet');
}

/** The views of the mail are still there, below, and would act on what nobody sees. */
const commandsOfMail = Object.fromEntries(
  [
    'core:next-item',
    'core:previous-item',
    'core:select-up',
    'core:select-down',
    'core:select-item',
    'core:messages-page-up',
    'core:messages-page-down',
    'core:list-page-up',
    'core:list-page-down',
    'core:remove-from-view',
    'core:gmail-remove-from-view',
    'core:remove-and-previous',
    'core:remove-and-next',
    'core:archive-item',
    'core:delete-item',
    'core:print-thread',
  ].map(command => [command, (event: Event) => event.stopPropagation()]),
);
