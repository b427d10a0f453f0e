import { newToken } from '../secrets';

/** How long somebody may look for their telephone. */
const PATIENCE = 5 * 60_000;

/** People who have given their password and no code yet. */
export class HalfSignIns {
  private readonly people = new Map<string, { personId: string; endsAt: number }>();

  /** Gives what the form with the code brings back. */
  begin(personId: string): string {
    for (const [id, { endsAt }] of this.people) if (endsAt < Date.now()) this.people.delete(id);
    const id = newToken();
    this.people.set(id, { personId, endsAt: Date.now() + PATIENCE });
    return id;
  }

  personOf(id: string): string | undefined {
    const found = this.people.get(id);
    return found && found.endsAt > Date.now() ? found.personId : undefined;
  }

  end(id: string): void {
    this.people.delete(id);
  }

  /** The password that they have given may not count any more. */
  endAll(personId: string): void {
    for (const [id, person] of this.people) if (person.personId === personId) this.end(id);
  }
}
