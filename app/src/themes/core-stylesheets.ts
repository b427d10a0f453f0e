/** The client's own style sheets below its resource folder. Everything else is imported by them. */
export const CORE_STYLESHEETS = ['static/style/index', 'static/style/email-frame'] as const;

/** The files that a style sheet's path without extension can mean; the first that exists counts. */
export function stylesheetCandidates(path: string): string[] {
  return [`${path}.css`, `${path}.less`];
}

/** Where all style sheets find their imports, after the folders of the theme. */
export function coreImportPaths(resourcePath: string): string[] {
  return [`${resourcePath}/static/style`, `${resourcePath}/static/style/base`];
}
