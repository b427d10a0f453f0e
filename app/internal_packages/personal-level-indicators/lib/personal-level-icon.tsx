import { RetinaImg } from 'quenby-component-kit';
import type { Thread } from 'quenby-exports';

/** Shows whether a conversation is between the person and one other, or has more people. */
export function PersonalLevelIcon({ thread }: { readonly thread: Thread }) {
  const level = personalLevel(thread);
  return (
    <div className="personal-level-icon">
      {level > 0 && (
        <RetinaImg
          url={`quenby://personal-level-indicators/assets/PLI-Level${level}@2x.png`}
          mode={RetinaImg.Mode.ContentDark}
        />
      )}
    </div>
  );
}
PersonalLevelIcon.displayName = 'PersonalLevelIcon';

export function personalLevel({ participants = [] }: Pick<Thread, 'participants'>): 0 | 1 | 2 {
  if (participants.length < 2 || !participants.some(contact => contact.isMe())) return 0;
  return participants.length === 2 ? 2 : 1;
}
