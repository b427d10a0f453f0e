/** What people expect who come from their provider's own program, or from their computer's. */
export function defaultPreferences(provider: string, isMac: boolean, templates: readonly string[]) {
  const isGmail = provider === 'gmail';
  const isMicrosoft = ['eas', 'office365', 'outlook'].includes(provider);
  const word = isGmail ? 'Gmail' : isMac && !isMicrosoft ? 'Apple Mail' : 'Outlook';
  return {
    mode: isGmail ? 'list' : 'split',
    template: templates.find(name => name.startsWith(word)),
  } as const;
}
