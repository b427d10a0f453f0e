/** The path of the browser that can show our windows, or `undefined` when there is none. */
export function installedChromium(): string | undefined;
