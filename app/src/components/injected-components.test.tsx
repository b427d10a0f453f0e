// @vitest-environment jsdom
import { Component, act, createRef, type CSSProperties } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { ComponentRegistry, type RegisteredComponent } from '../registries/component-registry';
import { InjectedComponent } from './injected-component';
import { InjectedComponentSet } from './injected-component-set';

/**
 * The registry is shared by the tests, so what each one registers is noted here for afterEach to
 * take away.
 */
const registered: RegisteredComponent[] = [];
const reportError = vi.fn();

/** A component of some package. */
function named(displayName: string, text = displayName): RegisteredComponent {
  const Named = ({ className, style }: { className?: string; style?: CSSProperties }) => (
    <i className={className} style={style}>
      {text}
    </i>
  );
  // Every function made here is called Named, so displayName has to tell them apart. It also
  // serves as the React key.
  return Object.assign(Named, { displayName });
}

function register(component: RegisteredComponent) {
  registered.push(component);
  act(() => {
    ComponentRegistry.register(component, { role: 'Header' });
    // Runs whatever the change has put off while still inside act, so that the page is up to date
    // when this returns.
    vi.runAllTimers();
  });
}

function unregister(component: RegisteredComponent) {
  act(() => {
    ComponentRegistry.unregister(component);
    vi.runAllTimers();
  });
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('AppEnv', { reportError });
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  // The views go first, so that they do not render again for each component taken away.
  removeRendered();
  // Has to come before the real timers return, because unregister runs the fake ones. Components
  // that a test took away itself are still listed and pass through unregister a second time.
  registered.splice(0).forEach(unregister);
  vi.useRealTimers();
  vi.restoreAllMocks();
  // The mock is shared too, and calls left in it would upset the counts of the next test.
  reportError.mockReset();
});

const HEADER = { role: 'Header' };

it('follows what packages register and take away', () => {
  const changed = vi.fn();
  const { container } = render(
    <InjectedComponent
      matching={HEADER}
      fallback={named('Own')}
      className="slot"
      onComponentDidChange={changed}
    />,
  );
  expect(container.innerHTML).toBe('<i class="slot">Own</i>');
  const [first, second] = [named('First'), named('Second')];
  register(first);
  register(second);
  expect(container.textContent).toBe('First');
  expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('only rendering the first'));
  unregister(first);
  unregister(second);
  // The three changes are to First, to Second and back to Own. Registering Second while First is
  // shown changes nothing, and the fallback is not told of at mounting because it sits in a
  // boundary.
  expect([container.textContent, changed.mock.calls.length]).toEqual(['Own', 3]);
});

it('keeps a failing component to itself, and shows the one that takes its place', () => {
  // React logs the errors that a boundary catches, which would clutter the output.
  vi.spyOn(console, 'error').mockReturnValue();
  const broken = Object.assign(
    () => {
      throw new Error('no such message');
    },
    { displayName: 'Broken' },
  );
  register(broken);
  register(named('Sound'));
  const { container } = render(<InjectedComponentSet matching={HEADER} />);
  expect(container.querySelector('.unsafe-component-exception')!.textContent).toContain(
    'no such message',
  );
  expect(container.textContent).toContain('Sound');
  expect(reportError).toHaveBeenCalledOnce();
  unregister(broken);
  expect(container.textContent).toBe('Sound');
});

it('leaves a failing component out of the rows of a list, and reports it once', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const broken = () => {
    throw new Error('no such thread');
  };
  register(Object.assign(broken, { displayName: 'BrokenIcon' }));
  register(named('Sound'));
  // Two separate sets stand for two rows. The component fails in both, but the second failure
  // finds its name among those reported.
  for (let row = 0; row < 2; row++) {
    const { container } = render(
      <InjectedComponentSet matching={HEADER} containersRequired={false} />,
    );
    expect(container.textContent).toBe('Sound');
  }
  // Names once reported stay so as long as the module is loaded, so another test that counts
  // reports needs a name other than BrokenIcon.
  expect(reportError.mock.calls.map(([, more]) => more)).toEqual([{ component: 'BrokenIcon' }]);
});

it('hands calls to the component, or to its element when it has no such method', () => {
  const insert = vi.fn();
  class Field extends Component {
    static readonly displayName = 'Field';
    /**
     * This field exists on instances only and hides the prototype's method, so the call made
     * through the ref reaches the mock.
     */
    insert = insert;
    override render() {
      return <input id="field" />;
    }
  }
  // The check for required methods reads the prototype, where a class field does not show.
  Object.assign(Field.prototype, { insert() {} });
  register(Field);
  const ref = createRef<InjectedComponent & { insert(text: string): void }>();
  render(<InjectedComponent ref={ref} matching={HEADER} requiredMethods={['insert']} />);
  ref.current!.insert('text');
  expect(insert).toHaveBeenCalledWith('text');
  // Field has no focus method, so the call goes on to its root element, the input.
  ref.current!.focus();
  expect(document.activeElement!.id).toBe('field');

  vi.spyOn(console, 'error').mockReturnValue();
  // insert is found and remove is not, so the constructor throws with the name of the missing one.
  expect(() =>
    render(<InjectedComponent matching={HEADER} requiredMethods={['insert', 'remove']} />),
  ).toThrow('Field must implement method remove when registering for {"role":"Header"}');
});

it('looks for deferred components when the view around them has been drawn', () => {
  register(named('Reminder'));
  const { container } = render(<InjectedComponentSet matching={HEADER} deferred matchLimit={1} />);
  const element = container.firstElementChild!;
  // One millisecond short of the 400 that a deferred set waits. void keeps the return value of the
  // timers away from act.
  act(() => void vi.advanceTimersByTime(399));
  expect([element.className, element.textContent]).toEqual(['display-deferrable deferred', '']);
  act(() => void vi.advanceTimersByTime(1));
  expect([element.className, element.textContent]).toEqual(['display-deferrable', 'Reminder']);
});

it('names its places to whoever looks for them', () => {
  register(named('Reminder'));
  // The label shows the id of a location, not the object, and for the exposed list the name of its
  // constructor.
  const location = { id: 'ThreadList' };
  const { container } = render(
    <InjectedComponentSet matching={{ role: 'Header', location }} exposedProps={{ list: [] }} />,
  );
  act(() => ComponentRegistry.toggleComponentRegions());
  expect(container.querySelector('.injected-region-visible > .name')!.textContent).toBe(
    ' role: Header, location: ThreadList (list:<Array>)',
  );
  // The switch belongs to the shared registry, so leaving it on would put labels into the text
  // that other tests compare.
  act(() => ComponentRegistry.toggleComponentRegions());
  expect(container.querySelector('.name')).toBeNull();
});
