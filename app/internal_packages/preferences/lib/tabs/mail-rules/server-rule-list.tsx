/*
 * Lists the rules of a server script as buttons that unfold their text. The list alone holds which
 * rule is open, by position, and each row gets a flag and a toggle. Opening one row thereby closes
 * another.
 */
import { DisclosureTriangle } from 'quenby-component-kit';
import { localized, type SieveRuleSummary } from 'quenby-exports';
import { useState } from 'react';

/** The rules of a script. One at a time shows its text. */
export function ServerRuleList({ rules }: { readonly rules: readonly SieveRuleSummary[] }) {
  // Null when all are closed. With row 0 open, pressing row 2 sets 2, and pressing row 2 again
  // sets null. A position also tells apart two rules of the same name.
  const [openIndex, setOpenIndex] = useState<number | null>(null);
  return (
    <ul className="server-rules">
      {rules.map((rule, index) => (
        <ServerRule
          key={`${index}-${rule.name}`}
          {...rule}
          isOpen={index === openIndex}
          onToggle={() => setOpenIndex(index === openIndex ? null : index)}
        />
      ))}
    </ul>
  );
}

interface ServerRuleProps extends SieveRuleSummary {
  readonly isOpen: boolean;
  readonly onToggle: () => void;
}

function ServerRule({ name, folder, disabled, raw, isOpen, onToggle }: ServerRuleProps) {
  return (
    <li className={disabled && 'disabled'}>
      <button aria-expanded={isOpen} onClick={onToggle}>
        <DisclosureTriangle visible collapsed={!isOpen} />
        <span className="name" dir="auto">
          {name}
        </span>
        {folder && <span className="folder">→ {folder}</span>}
        {disabled && <span className="badge">{localized('Disabled')}</span>}
      </button>
      {isOpen && <pre dir="ltr">{raw.trim()}</pre>}
    </li>
  );
}
