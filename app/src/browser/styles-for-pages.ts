import type { BootStyles } from '../platform/style-requests';
import { themeToShow, type ThemeSettings } from '../themes/theme-choice';
import type { Application } from './application';
import { bootStyles } from './boot-styles';
import { ClientPages } from './client-pages';
import { shippedPackages } from './shipped-packages';
import { StyleCompiler } from './style-compiler';

/** What decides about the sheets of a window, beside the files themselves. */
interface Look {
  readonly settings: ThemeSettings | undefined;
  readonly isSystemDark: boolean;
}

/** Compiles the style sheets of all windows, those of the start before their pages ask. */
export class StylesForPages {
  private readonly compiler: StyleCompiler;
  private prepared: { readonly theme: string; readonly styles: BootStyles } | null = null;

  constructor(
    private readonly options: Application['options'],
    private readonly userPackages: Application['userPackages'],
  ) {
    this.compiler = new StyleCompiler(options);
  }

  answer(host: Application['host']) {
    new ClientPages(host).answerNow('styles:compile', (_window, request) =>
      this.compiler.compile(request),
    );
  }

  /** For the first window, whose page would stand still meanwhile. */
  prepare(look: Look) {
    this.prepared = { theme: this.themeOf(look), styles: this.compile(look) };
  }

  bootStyles({ config, systemAccentWatcher }: Application): BootStyles {
    const look = {
      settings: config.get('core'),
      isSystemDark: systemAccentWatcher.getDarkMode(),
    };
    const { prepared } = this;
    // Later windows find what has changed in the files since then.
    this.prepared = null;
    return prepared?.theme === this.themeOf(look) ? prepared.styles : this.compile(look);
  }

  private themeOf({ settings, isSystemDark }: Look): string {
    return themeToShow(settings, { isPlainStart: this.options.safeMode, isSystemDark });
  }

  private compile(look: Look): BootStyles {
    const { resourcePath, safeMode } = this.options;
    return bootStyles({
      ...look,
      compiler: this.compiler,
      packages: [...shippedPackages(resourcePath), ...this.userPackages.all()],
      resourcePath,
      safeMode,
    });
  }
}
