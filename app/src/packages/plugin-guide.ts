import type {} from '../global/app-env';

/** The page on how to write a package, which comes with the program. */
export const pluginGuide = () => `${AppEnv.getLoadSettings().resourcePath}/static/plugins.html`;
