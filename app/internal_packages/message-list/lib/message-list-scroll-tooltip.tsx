import { localized } from 'quenby-exports';

interface MessageListScrollTooltipProps {
  /** Of the part that is in view, in pixels from the top of the conversation. */
  readonly viewportCenter: number;
}

/** Says which message one has dragged the scroll bar to. */
export function MessageListScrollTooltip({ viewportCenter }: MessageListScrollTooltipProps) {
  const messages = [...document.querySelectorAll<HTMLElement>('.message-item-wrap')];
  const next = messages.findIndex(({ offsetTop }) => offsetTop > viewportCenter);
  const position = next === -1 ? messages.length : next;
  return (
    <div className="scroll-tooltip">{localized('%1$@ of %2$@', position, messages.length)}</div>
  );
}
MessageListScrollTooltip.displayName = 'MessageListScrollTooltip';
