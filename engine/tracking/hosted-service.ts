/** What the account's engine asks of the hosted service, in the name of the person who is signed in. */
export class HostedService {
  /** Null when nobody is signed in, and for the engines that the service runs itself. */
  static ofIdentityLine(line: string | null, root: string | undefined): HostedService | null {
    const identity = JSON.parse(line || 'null') as { readonly token?: unknown } | null;
    if (!identity || !root) return null;
    return new HostedService(root, typeof identity.token === 'string' ? identity.token : '');
  }

  /** Told with each answer, in Unix milliseconds: all devices can go by it. */
  onTime: (serviceTime: number) => void = () => undefined;

  private constructor(
    private readonly root: string,
    private readonly token: string,
  ) {}

  /** The service answers nobody without one. */
  get hasToken(): boolean {
    return this.token !== '';
  }

  /** Fails unless the service agrees. */
  async ask(path: string, signal: AbortSignal, body?: object): Promise<Response> {
    const response = await fetch(`${this.root}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: {
        Authorization: `Basic ${btoa(`${this.token}:`)}`,
        ...(body && { 'Content-Type': 'application/json' }),
      },
      body: body && JSON.stringify(body),
      // The token is for the service alone.
      redirect: 'error',
      signal,
    });
    const time = Date.parse(response.headers.get('Date') ?? '');
    if (time) this.onTime(time);
    if (response.ok) return response;
    await response.body?.cancel();
    throw new Error(`HostedService::ask - the answer was ${response.status}`);
  }
}
