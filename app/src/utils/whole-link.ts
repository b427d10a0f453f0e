/** Without dots: "example.com:8080" begins with the name of a computer. */
const SCHEME = /^[a-z][a-z\d+-]*:/i;
const MAIL_ADDRESS = /^[^\s/?#@]+@[^\s/?#@]+$/;

/** Where a link leads whose beginning somebody has left out, as people do who type or paste one. */
export function wholeLink(link: string): string {
  if (SCHEME.test(link)) return link;
  return MAIL_ADDRESS.test(link) ? `mailto:${link}` : `http://${link}`;
}
