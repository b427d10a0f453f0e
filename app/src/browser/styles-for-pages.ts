import type { BootStyles } from '../platform/style-requests';
import type { Application } from './application';
import { bootStyles } from './boot-styles';
import { ClientPages } from './client-pages';
import { shippedPackages } from './shipped-packages';
import { StyleCompiler } from './style-compiler';

/** Compiles the style sheets of all windows, those of the start before their pages ask. */
export class StylesForPages {
  private readonly compiler: StyleCompiler;

  constructor(private readonly options: Application['options']) {
    this.compiler = new StyleCompiler(options);
  }

  answer(host: Application['host']) {
    new ClientPages(host).answerNow('styles:compile', (_window, request) =>
      this.compiler.compile(request),
    );
  }

  bootStyles({ config, userPackages, systemAccentWatcher }: Application): BootStyles {
    const { resourcePath, safeMode } = this.options;
    return bootStyles({
      compiler: this.compiler,
      packages: [...shippedPackages(resourcePath), ...userPackages.all()],
      settings: config.get('core'),
      resourcePath,
      safeMode,
      isSystemDark: systemAccentWatcher.getDarkMode(),
    });
  }
}
