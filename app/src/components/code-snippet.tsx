export interface CodeSnippetProps {
  readonly intro: string;
  readonly code: string;
  readonly className?: string;
}

/** A text that can be read and copied as it stands. */
export function CodeSnippet({ intro, code, className }: CodeSnippetProps) {
  return (
    <div className={className}>
      {intro}
      <br />
      <br />
      <textarea readOnly value={code} />
    </div>
  );
}
CodeSnippet.displayName = 'CodeSnippet';
