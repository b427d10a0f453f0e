/**
 * Where the hosted service lives on the web. Whoever runs it puts their own domain here; until then
 * these names belong to nobody, so that no stranger can receive what is meant for the service.
 */
export const WEB_DOMAIN = 'kestova.example';

/** Texts of the language files still name it. */
export const FORMER_WEB_DOMAIN = 'pellamy.example';

export const SUPPORT_ADDRESS = `https://${WEB_DOMAIN}/contact`;
