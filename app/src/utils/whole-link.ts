/** Without dots: "example.com:8080" begins with the name of a computer. */
const SCHEME = /^[a-z][a-z\d+-]*:/i;
const MAIL_ADDRESS = /^[^\s/?#@]+@[^\s/?#@]+$/;

/** Where a link leads whose beginning somebody has left out, as people do who type or paste one. */
export function wholeLink(written: string): string {
  // Browsers pass over the blanks that some programs leave around it.
  const link = written.trim();
  if (SCHEME.test(link)) return link;
  if (link.startsWith('//')) return `https:${link}`;
  return MAIL_ADDRESS.test(link) ? `mailto:${link}` : `http://${link}`;
}
