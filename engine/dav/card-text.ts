import { randomUUID } from 'node:crypto';
import { bareUid, readCard } from '../../app/src/utils/card-facts';
import {
  type ContentLine,
  escapedText,
  readComponents,
  writeComponent,
} from '../../app/src/utils/content-lines';

/** Servers refuse cards without a name or a UID, the blank new contact among them. */
export function completeCard(vcf: string): string {
  const [card] = readComponents(vcf);
  const facts = readCard(vcf);
  if (!card || !facts) return vcf;
  const has = (wanted: string) => card.lines.some(({ name }) => name === wanted);
  const lines = card.lines.filter(({ name, value }) => name !== 'FN' || value.trim() !== '');
  const isNewer = card.lines.some(
    ({ name, value }) => name === 'VERSION' && value.trim() === '4.0',
  );
  return writeComponent({
    ...card,
    lines: [
      ...(has('VERSION') ? [] : [line('VERSION', '3.0')]),
      ...(facts.uid ? [] : [line('UID', randomUUID())]),
      ...lines,
      ...(lines.some(({ name }) => name === 'FN')
        ? []
        : [line('FN', escapedText(facts.name || ' '))]),
      // Until version 4 a card must have its parts, though they may say nothing.
      ...(isNewer || has('N') ? [] : [line('N', ';;;;')]),
    ],
  });
}

export const newCard = (name: string, email: string) =>
  completeCard(
    writeComponent({
      name: 'VCARD',
      components: [],
      lines: [line('VERSION', '3.0'), line('FN', escapedText(name || email)), line('EMAIL', email)],
    }),
  );

/** In the words of version 3, unless the book's other groups use those of version 4. */
export function newGroupCard(name: string, model: string | undefined): string {
  const isNewer = model !== undefined && /^KIND:/im.test(model);
  return completeCard(
    writeComponent({
      name: 'VCARD',
      components: [],
      lines: [
        line('VERSION', isNewer ? '4.0' : '3.0'),
        line('FN', escapedText(name)),
        ...(isNewer ? [] : [line('N', `${escapedText(name)};;;;`)]),
        line(isNewer ? 'KIND' : 'X-ADDRESSBOOKSERVER-KIND', 'group'),
      ],
    }),
  );
}

export function renamedGroup(vcf: string, name: string): string {
  return withLines(vcf, lines =>
    lines.map(each => {
      if (each.name === 'FN') return { ...each, value: escapedText(name) };
      return each.name === 'N' ? { ...each, value: `${escapedText(name)};;;;` } : each;
    }),
  );
}

/** @param uids bare ones */
export function withMembers(vcf: string, uids: readonly string[], isIn: boolean): string {
  return withLines(vcf, lines => {
    const isNewer = lines.some(({ name }) => name === 'KIND');
    const property = isNewer ? 'MEMBER' : 'X-ADDRESSBOOKSERVER-MEMBER';
    const others = lines.filter(
      ({ name, value }) => !name.endsWith('MEMBER') || !uids.includes(bareUid(value.trim())),
    );
    return isIn ? [...others, ...uids.map(uid => line(property, `urn:uuid:${uid}`))] : others;
  });
}

function withLines(vcf: string, change: (lines: readonly ContentLine[]) => ContentLine[]): string {
  const [card] = readComponents(vcf);
  return card ? writeComponent({ ...card, lines: change(card.lines) }) : vcf;
}

const line = (name: string, value: string): ContentLine => ({
  name,
  value,
  group: '',
  parameters: '',
});
