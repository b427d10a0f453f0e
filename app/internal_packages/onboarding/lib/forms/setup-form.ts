import type { ComponentType } from 'react';
import type { Account } from 'quenby-exports';
import type { SetupProvider } from '../setup-providers';

/**
 * New values by field. A field is named by its place in the account, such as "name" or
 * "settings.imap_host".
 */
export type FieldChanges = Readonly<Record<string, unknown>>;

export interface FormProps {
  readonly account: Account;
  /** Of the fields that are to blame for a failure. */
  readonly errorFieldNames: readonly string[];
  readonly submitting: boolean;
  onFieldChange(changes: FieldChanges): void;
}

/** What a form says of the account in it. */
export interface Verdict {
  readonly errorMessage: string | null;
  readonly errorFieldNames: readonly string[];
  /** Every value that is required is there. */
  readonly populated: boolean;
}

/** The fields of a page, with all that the page around them must know. */
export type SetupForm = ComponentType<FormProps> & {
  readonly displayName: string;
  submitLabel(account: Account): string;
  titleLabel(provider: SetupProvider): string;
  /** Shown as long as there is no error. */
  subtitleLabel(provider: SetupProvider): string;
  validateAccount(account: Account): Verdict;
  /** Comes before connecting, and may do without it. */
  submit?(account: Account, connect: (account: Account) => Promise<void>): Promise<void>;
};
