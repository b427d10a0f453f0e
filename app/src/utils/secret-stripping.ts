const MASK = '*********';
const SECRET_MEMBERS =
  /("(?:refresh_token|access_token|imap_password|smtp_password)"\s*:\s*)"(?!")[^"\\]*(?:\\.[^"\\]*)*"/gs;
const SECRET_SETTINGS = ['refresh_token', 'imap_password', 'smtp_password'] as const;

/** Whose passwords and tokens may turn up in a text. */
export interface SecretOwners {
  readonly account?: { readonly settings?: Readonly<Record<string, unknown>> } | null;
  readonly identity?: object | null;
}

/** For logs and error messages: the text without passwords and tokens. */
export function withoutSecrets(text: string, { account, identity }: SecretOwners = {}): string {
  const known = [
    ...SECRET_SETTINGS.map(name => account?.settings?.[name]),
    (identity as { token?: unknown } | null | undefined)?.token,
  ];
  let stripped = text.replace(SECRET_MEMBERS, `$1"${MASK}"`);
  for (const secret of known) {
    if (typeof secret === 'string' && secret) stripped = stripped.replaceAll(secret, () => MASK);
  }
  return stripped;
}
