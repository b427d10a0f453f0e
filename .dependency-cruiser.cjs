/** Imports point downwards: features, components, stores, models, platform. */
module.exports = {
  options: {
    tsPreCompilationDeps: true,
    tsConfig: { fileName: 'tsconfig.pages.json' },
    doNotFollow: { path: 'node_modules' },
    exclude: { path: '^app/web/dist' },
  },
  forbidden: [
    {
      name: 'no-rings',
      comment: 'Of files that import each other at run time, one finds the other half loaded.',
      severity: 'error',
      from: {},
      to: { circular: true, viaOnly: { dependencyTypesNot: ['type-only'] } },
    },
    {
      name: 'nothing-knows-the-web-page',
      comment:
        'What both builds need lies in the client; only the build reads the list of packages.',
      severity: 'error',
      from: { path: '^app/(internal_packages|src)/' },
      to: { path: '^app/web/.*[.]tsx?$' },
    },
    {
      name: 'stores-below-components',
      comment:
        'Components use stores. Those named here open boxes, or share text functions with the editor: no more of them.',
      severity: 'error',
      from: {
        path: '^app/src/(flux|services|registries|mail-rules|sieve|calendar|utils|platform)/',
        pathNot:
          '[.]test[.]tsx?$|/(keep-typed|draft-editing-session|modal-store|observable-list-data-source|draft-factory|searchable-component-store|fill-in-quote|draft-checks|quoted-body|draft-body|popover-store|hosted-files)[.]tsx?$',
      },
      to: { path: '^app/src/components/' },
    },
    {
      name: 'core-below-features',
      severity: 'error',
      from: { path: '^app/src/' },
      to: { path: '^app/internal_packages/' },
    },
    {
      name: 'features-stay-apart',
      severity: 'error',
      from: { path: '^app/internal_packages/([^/]+)/' },
      to: { path: '^app/internal_packages/(?!$1/)' },
    },
    {
      name: 'pages-know-no-host',
      severity: 'error',
      from: {
        path: '^app/(internal_packages|web|src/(?!browser/))',
        pathNot: '[.]test[.]tsx?$',
      },
      to: { path: '^(app/src/browser|host|engine|service|testing)/' },
    },
    {
      name: 'engine-knows-models-only',
      comment: 'The engine runs without a window: no store, no view, no host.',
      severity: 'error',
      from: { path: '^engine/', pathNot: '[.]test[.]ts$' },
      to: {
        path: '^(app|host|service|testing)/',
        pathNot:
          '^app/src/(flux/(models|attributes)|utils|icalendar|services/search|registries/database-object-registry)',
      },
    },
    {
      name: 'service-knows-no-window',
      comment:
        'The hosted service runs engines of its own, and shares with the client what needs no page.',
      severity: 'error',
      from: { path: '^service/', pathNot: '[.]test[.]ts$' },
      to: {
        path: '^(app|host|testing)/',
        pathNot:
          '^app/(web/languages[.]json|src/(flux/models|utils|config|drovan/error-strings|intl/|services/server-settings|browser/managesieve|platform/managesieve|sieve))',
      },
    },
    {
      name: 'host-knows-no-client',
      comment: 'The host offers mechanisms; what a window may do is decided in app/src/browser.',
      severity: 'error',
      from: { path: '^host/', pathNot: '[.]test[.]ts$' },
      to: { path: '^(engine|service|testing|app/(?!src/(platform|utils)/))' },
    },
  ],
};
