import { WrongPasswords } from '../people/wrong-passwords';
import type { Service } from '../service';
import type { DevicePassword } from './device-passwords';
import type { LineSocket } from './line-socket';

const AFTER_WRONG_PASSWORD = 300;
const BETWEEN_LOOKS = 10_000;

export interface Login {
  readonly username: string;
  readonly password: string;
}

/** Who has come in through the gateway, and whether they may stay. */
export class DeviceLogins {
  private readonly wrong = new WrongPasswords(20, 10);
  private readonly open = new Map<LineSocket, string>();
  private readonly timer = setInterval(() => this.endRevoked(), BETWEEN_LOOKS);

  constructor(private readonly service: Service) {}

  /** undefined when the password is not right, which is told after a while. */
  async signIn(
    connection: LineSocket,
    { username: emailAddress, password }: Login,
  ): Promise<DevicePassword | undefined> {
    // Strangers could otherwise shut out the person's own computers.
    const key = `${emailAddress.trim().toLowerCase()} ${connection.address}`;
    const isAllowed = !this.wrong.areTooMany(key);
    const found = isAllowed ? this.service.devicePasswords.find(emailAddress, password) : undefined;
    if (found) return found;
    this.wrong.note(key);
    await new Promise(resolve => setTimeout(resolve, AFTER_WRONG_PASSWORD));
    return undefined;
  }

  /** Ends the connection as soon as its password is no longer good. */
  watch(connection: LineSocket, { id }: DevicePassword): void {
    this.open.set(connection, id);
    connection.onClose(() => this.open.delete(connection));
  }

  endRevoked(): void {
    for (const [connection, id] of this.open) {
      if (!this.service.devicePasswords.isGood(id)) connection.destroy();
    }
  }

  end(): void {
    clearInterval(this.timer);
    for (const connection of this.open.keys()) connection.destroy();
  }
}
