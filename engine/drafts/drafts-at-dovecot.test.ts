import { DOVECOT, testDraftsAt } from '../../testing/drafts-at-server';

testDraftsAt(DOVECOT);
