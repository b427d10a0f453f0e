import { EventEmitter } from 'node:events';
import type { HostAppearance } from '../../../../host/contract';

type AccentEvents = {
  change: [color: string | null];
  'dark-mode-change': [isDark: boolean];
};

/** The desktop's accent colour, and whether it is dark. Tells of each change once. */
export class SystemAccentWatcher extends EventEmitter<AccentEvents> {
  private color: string | null;
  private isDark: boolean;
  private readonly refresh = () => this.update();

  constructor(private readonly appearance: HostAppearance) {
    super();
    this.color = normalize(appearance.accentColor);
    this.isDark = appearance.isDark;
    appearance.on('change', this.refresh);
  }

  getCurrent(): string | null {
    return this.color;
  }

  getDarkMode(): boolean {
    return this.isDark;
  }

  dispose(): void {
    this.appearance.off('change', this.refresh);
  }

  private update(): void {
    const { appearance } = this;
    const color = normalize(appearance.accentColor);
    const { isDark } = appearance;
    const isNewColor = color !== this.color;
    const isNewDarkness = isDark !== this.isDark;
    this.color = color;
    this.isDark = isDark;
    if (isNewColor) this.emit('change', color);
    if (isNewDarkness) this.emit('dark-mode-change', isDark);
  }
}

/** Systems write colours in different ways, some with their opacity at the end. */
function normalize(color: string | null): string | null {
  const [, digits] = /^#?([0-9a-f]{6})(?:[0-9a-f]{2})?$/i.exec(color ?? '') ?? [];
  return digits ? `#${digits.toLowerCase()}` : null;
}
