import { GMAIL, testDraftsAt } from '../../testing/drafts-at-server';

testDraftsAt(GMAIL);
