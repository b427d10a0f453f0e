/** An error's own fields, "message" and "stack" among them: how it travels between processes. */
export function ownFieldsOf(error: Error): Record<string, unknown> {
  return Object.fromEntries(
    Object.getOwnPropertyNames(error).map(name => [name, error[name as keyof Error]]),
  );
}
