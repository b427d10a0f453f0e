import { localized } from '../intl';

interface ColumnNames {
  readonly role?: 'complementary' | 'region';
  readonly column?: string;
  readonly toolbar: string;
}

/** What a screen reader calls a column and the toolbar above it. */
export function namesOfColumn(locationId: string): ColumnNames {
  switch (locationId) {
    case 'RootSidebar':
      return {
        role: 'complementary',
        column: localized('Account sidebar'),
        toolbar: localized('Sidebar toolbar'),
      };
    case 'ThreadList':
      return {
        role: 'region',
        column: localized('Thread list'),
        toolbar: localized('Thread list toolbar'),
      };
    case 'MessageList':
      return {
        role: 'region',
        column: localized('Messages'),
        toolbar: localized('Message toolbar'),
      };
    case 'MessageListSidebar':
      return {
        role: 'complementary',
        column: localized('Contact panel'),
        toolbar: localized('Contact panel toolbar'),
      };
    default:
      return { toolbar: localized('Toolbar') };
  }
}
