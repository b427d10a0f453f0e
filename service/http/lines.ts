import type { ServerResponse } from 'node:http';

/** Begins an answer of lines that the client is to read as they come. */
export function beginLines(response: ServerResponse): void {
  response.writeHead(200, {
    // The one type of which proxies and virus scanners know that nobody waits for its end.
    'Content-Type': 'text/event-stream; charset=utf-8',
    'Cache-Control': 'no-store, no-transform',
    'X-Content-Type-Options': 'nosniff',
    // Nginx would hold the lines back until it has a few thousand letters of them.
    'X-Accel-Buffering': 'no',
  });
}
