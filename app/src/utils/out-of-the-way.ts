const ROLES: readonly string[] = ['archive', 'all', 'trash', 'snoozed'];

/** Whether conversations go there to be out of the way. Nobody means by that what they have in other folders. */
export function isOutOfTheWay({ role }: { readonly role?: string | null }): boolean {
  return ROLES.includes(role ?? '');
}
