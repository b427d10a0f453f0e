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
  private readonly open = new Map<LineSocket, string>();
  private readonly timer = setInterval(() => this.endRevoked(), BETWEEN_LOOKS);

  constructor(private readonly service: Service) {}

  /**
   * undefined when the password is not right, which is told after a while. However often that happens: nobody can guess
   * one, and a program that goes on trying must not shut out the others of its house.
   */
  async signIn({ username, password }: Login): Promise<DevicePassword | undefined> {
    const found = this.service.devicePasswords.find(username, password);
    if (!found) await new Promise(resolve => setTimeout(resolve, AFTER_WRONG_PASSWORD));
    return found;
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
