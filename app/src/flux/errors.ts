/** A request to the hosted service that failed. Whoever made it tells the person. */
export class APIError extends Error {
  /** Of the service's answer; none when there was no answer. */
  statusCode?: number;
  /** What the service says about it. */
  serverMessage?: string;
}
