/**
 * Acts behind every other listener of an event: at the end of its way, or where somebody stops it.
 * To be called from a listener on the window's capture phase, where the way begins.
 */
export function afterAllOthers(event: Event, act: () => void) {
  const view = event.currentTarget!;
  view.addEventListener(event.type, act, { once: true });
  for (const stop of ['stopPropagation', 'stopImmediatePropagation'] as const) {
    event[stop] = () => {
      view.removeEventListener(event.type, act);
      act();
      Event.prototype[stop].call(event);
    };
  }
}
