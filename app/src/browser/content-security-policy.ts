/**
 * What a page of ours may load, and every message shown in it: message frames take over the policy
 * of the page around them. The same text stands in `static/index.html`, since both apply.
 */
export const CONTENT_SECURITY_POLICY = [
  'default-src * quenby:',
  // No script inside a message ever runs, and no library may evaluate text.
  "script-src 'self'",
  "style-src * 'unsafe-inline' quenby:",
  'img-src * data: quenby: file:',
  "object-src 'none'",
  "media-src 'self' quenby:",
  "manifest-src 'none'",
  // A message could otherwise load a stranger's page or send a form to one, or to us.
  "frame-src 'self'",
  "form-action 'none'",
].join('; ');

/** Nothing that an attachment holds is fetched from elsewhere, or runs. */
export const PREVIEW_SECURITY_POLICY = [
  "default-src 'self' 'unsafe-inline' data: blob:",
  // The pictures in a PDF are unpacked by compiled code of ours.
  "script-src 'self' 'wasm-unsafe-eval'",
  "object-src 'none'",
  "form-action 'none'",
].join('; ');
