/** Behind the last "@", as name servers and our tables write it. */
export function domainOf(emailAddress: string): string {
  return emailAddress.slice(emailAddress.lastIndexOf('@') + 1).toLowerCase();
}

/** Before the first "@", as it was typed. */
export function localPartOf(emailAddress: string): string {
  return emailAddress.split('@')[0]!;
}
