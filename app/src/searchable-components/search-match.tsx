export interface SearchMatchProps {
  readonly regionId: string;
  readonly renderIndex: number;
  readonly className: string;
  readonly children: string;
}

/** A match in what the window itself says. */
export function SearchMatch({ regionId, renderIndex, className, children }: SearchMatchProps) {
  return (
    <span
      data-region-id={regionId}
      data-render-index={renderIndex}
      className={`search-match ${className}`}
    >
      {children}
    </span>
  );
}
SearchMatch.displayName = 'SearchMatch';
