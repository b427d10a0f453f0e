import type { Observable } from 'rxjs';
import { Comparator } from './comparator';
import { Comparators } from './comparators';

/** What kind of value a template takes. */
const Type = {
  None: 'None',
  /** One of `values`. */
  Enum: 'Enum',
  /** A text, and a way to compare it. */
  String: 'String',
  /** Only a text. */
  InputString: 'InputString',
} as const;
export type TemplateType = (typeof Type)[keyof typeof Type];

export interface TemplateChoice {
  readonly name: string;
  readonly value: string;
}

/** What a person has made of a template: a condition or an action of a rule. */
export interface TemplateInstance {
  templateKey: string;
  comparatorKey?: string;
  value?: string | null;
  field?: string;
}

export interface TemplateOptions {
  readonly name?: string;
  /** A stream follows what there is to choose from. */
  readonly values?: readonly TemplateChoice[] | Observable<readonly TemplateChoice[]>;
  /** Stands before the value. */
  readonly valueLabel?: string;
  /** Stands before the name of what the condition is about, where the person enters that too. */
  readonly fieldLabel?: string;
  readonly comparators?: Readonly<Record<string, Comparator>>;
}

/** What the editor of rules offers as a condition or as an action. */
export class Template {
  static readonly Type = Type;
  static readonly Comparator = Comparator;
  static readonly Comparators = Comparators;

  readonly name: string;
  readonly values?: TemplateOptions['values'];
  readonly valueLabel?: string;
  readonly fieldLabel?: string;
  readonly comparators: Readonly<Record<string, Comparator>>;

  constructor(
    readonly key: string,
    readonly type: TemplateType,
    options: TemplateOptions = {},
  ) {
    this.name = key;
    this.comparators = Comparators[type] ?? {};
    // Whoever makes templates finds more of their own on them.
    Object.assign(this, options);
    if (!key) throw new Error('You must provide a valid key.');
    if (!Object.hasOwn(Type, type)) throw new Error('You must provide a valid type.');
    if (type === Type.Enum && !this.values) {
      throw new Error('You must provide `values` when creating an enum.');
    }
  }

  createDefaultInstance(): TemplateInstance {
    return {
      templateKey: this.key,
      comparatorKey: Object.keys(this.comparators)[0],
      value: undefined,
    };
  }

  /** Makes an instance of another template one of this, and keeps what the person has entered. */
  coerceInstance(instance: TemplateInstance): TemplateInstance {
    instance.templateKey = this.key;
    if (!Object.hasOwn(this.comparators, instance.comparatorKey ?? '')) {
      instance.comparatorKey = Object.keys(this.comparators)[0];
    }
    return instance;
  }

  evaluate(instance: Readonly<TemplateInstance>, actual: unknown): boolean {
    return this.comparatorOf(instance).evaluate(actual, instance.value);
  }

  /** The same for many values at once, and without holding up the window. */
  evaluateEach(
    instance: Readonly<TemplateInstance>,
    actuals: readonly unknown[],
  ): Promise<boolean[]> {
    return this.comparatorOf(instance).evaluateEach(actuals, instance.value);
  }

  private comparatorOf({ comparatorKey = '' }: Readonly<TemplateInstance>): Comparator {
    const isOffered = Object.hasOwn(this.comparators, comparatorKey);
    return isOffered ? this.comparators[comparatorKey]! : Comparator.Default;
  }
}
