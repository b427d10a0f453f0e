import { useEffect, useState } from 'react';
import { DraftListStore } from './draft-list-store';
import type { ListedDraft } from './listed-draft';

export function useSelectedDrafts(): readonly ListedDraft[] {
  const [drafts, setDrafts] = useState<readonly ListedDraft[]>([]);
  useEffect(() => {
    const subscription = DraftListStore.selectionObservable().subscribe(setDrafts);
    return () => subscription.unsubscribe();
  }, []);
  return drafts;
}
