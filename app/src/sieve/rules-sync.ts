export {
  isServerOwnedRule,
  sieveStatusForAccount,
  type SievePublishStatus,
} from './publish-status';

/** Publishes nothing yet: until then all rules run on this computer. */
export function startSieveRulesSync(): void {}
