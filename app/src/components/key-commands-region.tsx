import {
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type HTMLAttributes,
  type Ref,
} from 'react';
import type { CommandHandlers } from '../registries/command-registry';
import { FocusTracker } from './focus-tracker';

export interface KeyCommandsRegionProps extends HTMLAttributes<HTMLDivElement> {
  /** Heard only while the focus is in this region. */
  readonly localHandlers?: CommandHandlers;
  /** Heard wherever the focus is. */
  readonly globalHandlers?: CommandHandlers;
  readonly onFocusIn?: (event: FocusEvent) => void;
  /** Told a moment after the focus has gone, with the element that had it last. */
  readonly onFocusOut?: (lastElement: EventTarget | null) => void;
  readonly ref?: Ref<HTMLDivElement>;
}

/** Listens to commands while it is there, and shows whether the focus is in it. */
export function KeyCommandsRegion(props: KeyCommandsRegionProps) {
  const { localHandlers, globalHandlers, onFocusIn, onFocusOut, className, ref, ...others } = props;
  const element = useRef<HTMLDivElement>(null);
  const [isFocused, setFocused] = useState(false);
  useImperativeHandle(ref, () => element.current!);

  const focusIn = useEffectEvent((event: FocusEvent) => onFocusIn?.(event));
  const focusOut = useEffectEvent((last: EventTarget | null) => onFocusOut?.(last));
  useLayoutEffect(() => {
    const tracker = new FocusTracker(element.current!, { focusIn, focusOut, changed: setFocused });
    return () => tracker.dispose();
  }, []);

  useLayoutEffect(() => {
    const bindings = [
      globalHandlers && AppEnv.commands.add(document.body, globalHandlers),
      localHandlers && AppEnv.commands.add(element.current!, localHandlers),
    ];
    return () => bindings.forEach(binding => binding?.dispose());
  }, [globalHandlers, localHandlers]);

  const classes = ['key-commands-region', isFocused && 'focused', className];
  return <div {...others} ref={element} className={classes.filter(Boolean).join(' ')} />;
}
KeyCommandsRegion.displayName = 'KeyCommandsRegion';
