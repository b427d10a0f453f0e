import { Fragment } from 'react';
import { wordSearchRegExp } from '../flux/models/utils/text-patterns';

export interface BoldedSearchResultProps {
  readonly value?: string;
  /** What the person has typed. */
  readonly query?: string;
}

/** A text in which the beginnings of words are bold that somebody is looking for. */
export function BoldedSearchResult({ value = '', query = '' }: BoldedSearchResultProps) {
  const wanted = query.trim();
  if (!wanted) return <span>{value}</span>;
  const pieces = value.split(wordSearchRegExp(wanted));
  return (
    <span className="search-result">
      {pieces.map((piece, index) => (
        <Fragment key={index}>{emphasized(piece, wanted)}</Fragment>
      ))}
    </span>
  );
}
BoldedSearchResult.displayName = 'BoldedSearchResult';

function emphasized(piece: string, wanted: string) {
  if (!wordSearchRegExp(wanted).test(piece)) return piece;
  // A match begins with what stands before the word, unless it stands at the beginning.
  const start = piece.toLowerCase().startsWith(wanted.toLowerCase()) ? 0 : 1;
  return (
    <>
      {piece.slice(0, start)}
      <strong>{piece.slice(start)}</strong>
    </>
  );
}
