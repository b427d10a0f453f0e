import type { Model, ModelClass } from '../models/model';
import { Attribute, type AttributeOptions } from './attribute';

export interface JoinedDataOptions extends AttributeOptions {
  /** The side table that holds the value. */
  readonly modelTable: string;
}

/** A long text in a table of its own, read only when a query includes it (a message's body). */
export class AttributeJoinedData<
  Value extends string | null | undefined = string | null | undefined,
> extends Attribute<Value> {
  /** Stands for a missing value in a row: null there would look like a column that was not read. */
  static readonly NullPlaceholder = '!NULLVALUE!';

  readonly modelTable: string;

  constructor(options: JoinedDataOptions) {
    super(options);
    this.modelTable = options.modelTable;
  }

  toJSON(value: unknown): unknown {
    return value;
  }

  fromJSON(json: unknown): Value {
    return (json === null || json === false ? null : String(json)) as Value;
  }

  selectSQL(): string {
    return `IFNULL(\`${this.modelTable}\`.\`value\`, '${AttributeJoinedData.NullPlaceholder}') AS \`${this.modelKey}\``;
  }

  includeSQL(klass: ModelClass): string {
    return `LEFT OUTER JOIN \`${this.modelTable}\` ON \`${this.modelTable}\`.\`id\` = \`${klass.name}\`.\`id\``;
  }

  /** What the model's member becomes for a value that a query has read. */
  deserialize(_model: Model, value: unknown): unknown {
    return value;
  }
}
