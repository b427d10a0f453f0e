import { localized, type Thread } from 'quenby-exports';
import { HasTutorialTip } from 'quenby-component-kit';
import type { ComponentType } from 'react';
import { SendRemindersPopoverButton } from './send-reminders-popover-button';

/** Above a conversation in which it is the others' turn. */
export function SendRemindersToolbarButton({ items }: { readonly items: readonly Thread[] }) {
  const [thread, ...others] = items;
  if (!thread || others.length > 0 || !hasUserWrittenLast(thread)) return <span />;
  const Button = explained();
  return <Button thread={thread} />;
}
SendRemindersToolbarButton.displayName = 'SendRemindersToolbarButton';
SendRemindersToolbarButton.containerRequired = false;

type PopoverButton = ComponentType<{ readonly thread: Thread }>;

let withTip: PopoverButton | undefined;

/** When the first is drawn: the interface's language and the tips that were seen are known by then. */
function explained(): PopoverButton {
  return (withTip ??= HasTutorialTip(SendRemindersPopoverButton, {
    title: localized('Get reminded!'),
    instructions: localized(
      "Get reminded if you don't receive a reply for this message within a specified time.",
    ),
  }) as PopoverButton);
}

function hasUserWrittenLast({
  lastMessageSentTimestamp: sent,
  lastMessageReceivedTimestamp: received,
}: Thread): boolean {
  return Number(sent ?? 0) > 0 && Number(sent) >= Number(received ?? 0);
}
