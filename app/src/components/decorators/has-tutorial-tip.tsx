import {
  Fragment,
  useLayoutEffect,
  useRef,
  type ComponentType,
  type FragmentInstance,
} from 'react';
import type { RegisteredComponent } from '../../registries/component-registry';
import { useTopSheetCheck } from '../../sheets/use-top-sheet-check';
import { rootElementOf } from '../root-element';
import { TipDot, type TutorialTip } from '../tutorial-tips/tip-dot';
import { TipsStore } from '../tutorial-tips/tips-store';
import { withFactsOf } from './component-facts';

/** Explains a control to people who meet it for the first time. */
export function HasTutorialTip(
  component: RegisteredComponent,
  tip: TutorialTip,
): RegisteredComponent {
  const { displayName: key } = component;
  if (!key) {
    throw new Error('To use the HasTutorialTip decorator, your component must have a displayName.');
  }
  if (TipsStore.hasSeenTip(key)) return component;

  const Control = component as ComponentType<any>;
  function WithTutorialTip(props: object) {
    const content = useRef<FragmentInstance>(null);
    const dot = useRef<TipDot>(null);
    const isOnTop = useTopSheetCheck();
    useLayoutEffect(() => {
      const element = () => rootElementOf(content.current);
      dot.current = new TipDot({ key: key!, element, isOnTop }, tip);
      return () => dot.current!.dispose();
    }, []);
    useLayoutEffect(() => dot.current!.place());
    return (
      <Fragment ref={content}>
        <Control {...props} />
      </Fragment>
    );
  }
  return withFactsOf(component, WithTutorialTip);
}
