import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** What the main window has written down for its next start. */
export class FirstQueries {
  private isStart = true;

  constructor(private readonly configDirPath: string) {}

  /**
   * Nothing for later pages of this run: the engines of the page before may still be writing, and what they
   * change after such an early question, nobody tells.
   */
  take(): readonly string[] {
    if (!this.isStart) return [];
    this.isStart = false;
    try {
      const path = join(this.configDirPath, 'first-queries.json');
      const texts: unknown = JSON.parse(readFileSync(path, 'utf8'));
      return Array.isArray(texts) ? texts.filter(text => typeof text === 'string') : [];
    } catch {
      return []; // the very first start, or a file that was cut off
    }
  }
}
