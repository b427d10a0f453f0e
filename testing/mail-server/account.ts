/** A mailbox on the test server; the address is also the login name. */
export interface TestAccount {
  readonly email: string;
  readonly password: string;
}

export const defaultAccounts: readonly TestAccount[] = [
  { email: 'ann@example.org', password: 'ann-secret' },
  { email: 'ben@example.org', password: 'ben-secret' },
];
