/*
 * Wraps a component in a focusable region and turns commands and key presses into calls of the
 * handlers that the component defines. Commands arrive through the region's local handlers and
 * keys through pressKey, and both end in call, which looks for the handler on the mounted
 * component through a ref. The wrapper extends the component's class and also renders it, so there
 * are two instances, and handlers run on the inner one.
 */
import { createRef, type KeyboardEvent } from 'react';
import { isComposing } from '../../platform/composing-keys';
import { KeyCommandsRegion } from '../key-commands-region';
import { withFactsOf, type DecoratedClass } from './component-facts';

type Movement =
  'onArrowUp' | 'onArrowDown' | 'onArrowLeft' | 'onArrowRight' | 'onEnter' | 'onTab' | 'onShiftTab';

/** What the component may define. */
export type MovementHandlers = Partial<Record<Movement, (event: unknown) => void>>;

/** Calls the component when somebody moves by keyboard. What it has no handler for goes on outwards. */
export function ListensToMovementKeys(ComposedComponent: DecoratedClass): DecoratedClass {
  class ListeningToMovementKeys extends ComposedComponent {
    private readonly composed = createRef<any>();
    private readonly handlers = {
      'core:previous-item': (event: Event) => this.call('onArrowUp', event),
      'core:next-item': (event: Event) => this.call('onArrowDown', event),
      'core:move-left': (event: Event) => this.call('onArrowLeft', event),
      'core:move-right': (event: Event) => this.call('onArrowRight', event),
    };

    /**
     * Inherited from the component, these would do its mounting, updating and unmounting work a
     * second time on the wrapper.
     */
    override componentDidMount() {}
    override componentDidUpdate() {}
    override componentWillUnmount() {}

    override render() {
      return (
        <KeyCommandsRegion
          tabIndex={0}
          localHandlers={this.handlers}
          onKeyDown={event => this.pressKey(event)}
        >
          <ComposedComponent ref={this.composed} {...this.props} />
        </KeyCommandsRegion>
      );
    }

    private pressKey(event: KeyboardEvent) {
      if (isComposing(event.nativeEvent)) return;
      if (event.key === 'Enter' || event.key === 'Return') this.call('onEnter', event);
      if (event.key !== 'Tab') return;
      // Without a handler Tab keeps its usual effect, so the focus can still leave the region.
      if (this.call(event.shiftKey ? 'onShiftTab' : 'onTab', event)) event.preventDefault();
    }

    /** Whether the component has a handler for it. */
    private call(name: Movement, event: { stopPropagation(): void }): boolean {
      const handlers: MovementHandlers | null = this.composed.current;
      // The ref is null until the component is mounted, and then the event goes on as if there
      // were no handler.
      if (!handlers?.[name]) return false;
      event.stopPropagation();
      handlers[name](event);
      return true;
    }
  }
  return withFactsOf(ComposedComponent, ListeningToMovementKeys);
}
