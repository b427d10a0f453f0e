import { toldNewsTables } from './bodies/told-news';
import { davStateTables } from './dav/dav-tables';
import { draftTables } from './drafts/stored-drafts';
import { folderExportTables } from './exports/export-notes';
import type { Tables } from './database/sqlite-file';
import { chosenRoleTables } from './folders/chosen-roles';
import { newIdTables } from './folders/new-ids';
import { metadataTables } from './metadata/stored-metadata';
import { forgettingTables } from './modes/delete-mail';
import { claimTables } from './sending/claims';
import { deliveryTables } from './sending/deliveries';
import { ruleForwardTables } from './sending/rule-forwards';
import { sentMailTables } from './sending/sent-mail';
import { firstSightTables } from './sync/first-sight';
import { namesakeTables } from './sync/namesakes';
import { heldLetterTables } from './tasks/held-letters';
import { storedTaskTables } from './tasks/stored-tasks';
import { trackingTables } from './tracking/reading-results';

/** All that is kept in an account's state file; each part of the engine describes its own. */
export const stateTables: Tables = [
  ...storedTaskTables,
  ...heldLetterTables,
  ...chosenRoleTables,
  ...newIdTables,
  ...firstSightTables,
  ...namesakeTables,
  ...metadataTables,
  ...draftTables,
  ...deliveryTables,
  ...claimTables,
  ...ruleForwardTables,
  ...toldNewsTables,
  ...sentMailTables,
  ...folderExportTables,
  ...davStateTables,
  ...trackingTables,
  ...forgettingTables,
];
