/** The last operation on each mailbox: two at once would each take back what the other has done. */
const underWay = new Map<string, Promise<unknown>>();

/** Whatever the operation relies on may have changed while it waited. */
export async function inTurn<Result>(
  mailboxId: string,
  operation: () => Promise<Result>,
): Promise<Result> {
  const before = underWay.get(mailboxId);
  const result = Promise.resolve(before)
    .catch(() => undefined)
    .then(operation);
  underWay.set(mailboxId, result);
  try {
    return await result;
  } finally {
    if (underWay.get(mailboxId) === result) underWay.delete(mailboxId);
  }
}
