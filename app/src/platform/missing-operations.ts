/** For what a web page cannot do. Its callers ask first where they are. */
export function noBrowserForm(operation: string): never {
  throw new Error(`${operation} does not exist in the browser`);
}

/** The same operations, each of which fails by its name. */
export function withoutBrowserForm<Bridge extends object>(bridge: Bridge): Bridge {
  const operations = Object.keys(bridge).map(name => [name, () => noBrowserForm(name)]);
  return Object.fromEntries(operations) as Bridge;
}

/** For what the desktop build will do one day. */
export function notAvailableYet(operation: string): never {
  throw new Error(`${operation} is not available yet`);
}
