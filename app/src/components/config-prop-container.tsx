import { Component, cloneElement, type ReactElement } from 'react';
import { isEqual } from '../flux/models/utils/equality';
import type { Disposable } from '../utils/disposable';

/** All settings, with the means to change them. */
export interface ConfigLike {
  readonly [key: string]: any;
  get(key: string): any;
  set(key: string, value: unknown): boolean;
  toggle(key: string): void;
  contains(key: string, value: unknown): boolean;
  toggleContains(key: string, value: unknown): void;
}

interface ConfigPropContainerProps {
  readonly children: ReactElement<any>;
}

/** Gives its child the settings, as they are at every moment. */
export class ConfigPropContainer extends Component<
  ConfigPropContainerProps,
  { readonly config: ConfigLike }
> {
  static readonly displayName = 'ConfigPropContainer';
  override state = { config: currentConfig() };
  private subscription?: Disposable;

  override componentDidMount() {
    this.subscription = AppEnv.config.onDidChange(() => this.setState({ config: currentConfig() }));
  }

  override componentWillUnmount() {
    this.subscription?.dispose();
  }

  override render() {
    return cloneElement(this.props.children, {
      config: this.state.config,
      configSchema: AppEnv.config.getSchema('core'),
    });
  }
}

function currentConfig(): ConfigLike {
  const { config } = AppEnv;
  const listAt = (key: string): readonly unknown[] => {
    const value = config.get(key);
    return Array.isArray(value) ? value : [];
  };
  return {
    ...config.get(),
    get: key => config.get(key),
    set: (key, value) => config.set(key, value),
    toggle: key => void config.set(key, !config.get(key)),
    contains: (key, value) => listAt(key).some(item => isEqual(item, value)),
    toggleContains(key, value) {
      const list = listAt(key);
      const others = list.filter(item => !isEqual(item, value));
      config.set(key, others.length < list.length ? others : [...list, value]);
    },
  };
}
