// @vitest-environment jsdom
import { act } from 'react';
import { Subject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { QuenbyStore } from '../global/quenby-store';
import { ConfigPropContainer, type ConfigLike } from './config-prop-container';
import { CreateButtonGroup } from './create-button-group';
import { compose } from './decorators/compose';
import { ListensToFluxStore } from './decorators/listens-to-flux-store';
import { ListensToObservable } from './decorators/listens-to-observable';
import { FluxContainer } from './flux-container';

class CountStore extends QuenbyStore {
  count = 0;
  add() {
    this.count++;
    act(() => void this.trigger());
  }
}

/** Shows everything that it is given. */
const Shown = Object.assign((props: object) => <i>{JSON.stringify(props)}</i>, {
  displayName: 'Shown',
  containerRequired: true,
});
const shownIn = (container: HTMLElement) => JSON.parse(container.querySelector('i')!.textContent!);

afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
});

it('gives a child the values of its stores, and keeps those that come no more', () => {
  const [store, other] = [new CountStore(), new CountStore()];
  const read = () => (store.count === 0 ? { count: 0, first: true } : { count: store.count });
  const { container, draw } = render(
    <FluxContainer stores={[store]} getStateFromStores={read} count="hidden" size={1}>
      <Shown />
    </FluxContainer>,
  );
  store.add();
  expect(shownIn(container)).toEqual({ size: 1, count: 1, first: true });
  draw(
    <FluxContainer stores={[other]} getStateFromStores={() => ({ count: other.count })}>
      <Shown />
    </FluxContainer>,
  );
  other.add();
  store.add();
  expect(shownIn(container)).toEqual({ count: 1, first: true });
});

it('lets stores win over properties, and properties over observables', () => {
  const store = new CountStore();
  const OfStore = ListensToFluxStore(Shown, {
    stores: [store],
    getStateFromStores: ({ step }) => ({ count: store.count * step }),
  });
  const { container, draw } = render(<OfStore count="own" step={1} />);
  store.add();
  draw(<OfStore count="own" step={5} />);
  expect(shownIn(container)).toEqual({ count: 5, step: 5 });
  expect([OfStore.containerRequired, compose(OfStore).displayName]).toEqual([false, 'Shown']);

  const values = { a: new Subject<number>(), b: new Subject<number>() };
  const OfObservable = ListensToObservable(Shown, {
    getObservable: ({ from }: { from: 'a' | 'b' }) => values[from],
    getStateFromObservable: value => ({ value, from: 'nowhere' }),
  });
  draw(<OfObservable from="a" />);
  act(() => values.a.next(1));
  expect(shownIn(container)).toEqual({ value: 1, from: 'a' });
  draw(<OfObservable from="b" />);
  act(() => values.b.next(2));
  expect([values.a.observed, shownIn(container).value]).toEqual([false, 2]);
  draw(null);
  expect(values.b.observed).toBe(false);
});

it('toggles a value in a list of the settings, whatever stands there', () => {
  const settings: Record<string, unknown> = { twice: ['x', 'y', 'x'], text: 'x marks the spot' };
  vi.stubGlobal('AppEnv', {
    config: {
      get: (key?: string) => (key ? settings[key] : settings),
      set: (key: string, value: unknown) => Boolean((settings[key] = value)),
      getSchema: () => ({}),
      onDidChange: () => ({ dispose() {} }),
    },
  });
  let config!: ConfigLike;
  const Settings = (props: { config?: ConfigLike }) => void (config = props.config!);
  render(<ConfigPropContainer children={<Settings />} />);
  expect([config.contains('twice', 'x'), config.contains('text', 'x')]).toEqual([true, false]);
  for (const key of ['twice', 'twice', 'text', 'absent']) config.toggleContains(key, 'x');
  expect(settings).toEqual({ twice: ['y', 'x'], text: ['x'], absent: ['x'] });
});

it('makes one component of several buttons', () => {
  const Group = CreateButtonGroup(
    'Moves',
    [Shown, Object.assign(() => 'b', { displayName: 'b' })],
    {
      order: -107,
    },
  );
  const { container } = render(<Group items={[1]} />);
  expect(container.innerHTML).toBe(
    '<div class="button-group" style="order: -107;"><i>{"items":[1]}</i>b</div>',
  );
});
