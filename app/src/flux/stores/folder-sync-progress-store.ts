/** How far the sync engines have come with each folder. So far nobody reads that. */
export const FolderSyncProgressStore = {
  async whenCategoryListSynced(_accountId: string): Promise<void> {},
};
