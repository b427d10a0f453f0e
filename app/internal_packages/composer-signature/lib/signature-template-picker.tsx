/*
 * Draws one button for each template, with a live preview of the person's data, and a last one for
 * raw HTML. A click sends the template's name to onChange, and the choice comes back in
 * data.templateName, so nothing is kept here except a reference to the strip for scrolling.
 */
import { markupOf } from 'quenby-component-kit';
import { localized, type SignatureData } from 'quenby-exports';
import { useLayoutEffect, useRef } from 'react';
import { SignaturePreview } from './signature-preview';
import { SIGNATURE_TEMPLATES } from './signature-templates';

interface SignatureTemplatePickerProps {
  /** With complete addresses. */
  readonly data: SignatureData;
  readonly onChange: (key: 'templateName', name?: string) => void;
}

/** What is left free beside the chosen template. */
const MARGIN = 5;

/** Shows what each template would make of the person's data. */
export function SignatureTemplatePicker({ data, onChange }: SignatureTemplatePickerProps) {
  const strip = useRef<HTMLDivElement>(null);
  // Without a dependency list this runs after every drawing, before the browser paints, so a newly
  // chosen template is scrolled into view at once.
  useLayoutEffect(() => showChosen(strip.current!));
  // One of the three is enough to show the real data. With only a phone number the examples are
  // filled in around it.
  const shown = data.name || data.email || data.title ? data : withExamples(data);
  const option = (name: string | undefined, content: React.ReactNode) => {
    // An empty templateName counts as undefined, which is the name of the raw HTML button.
    const isChosen = name === (data.templateName || undefined);
    return (
      <button
        key={name ?? ''}
        type="button"
        className={isChosen ? 'option chosen' : 'option'}
        aria-pressed={isChosen}
        aria-label={name}
        onClick={() => onChange('templateName', name)}
      >
        {content}
      </button>
    );
  };
  return (
    <div ref={strip} className="signature-templates">
      {Object.entries(SIGNATURE_TEMPLATES).map(([name, template]) =>
        option(name, <SignaturePreview inert className="small" html={markupOf(template(shown))} />),
      )}
      {option(undefined, localized('Raw HTML'))}
    </div>
  );
}
SignatureTemplatePicker.displayName = 'SignatureTemplatePicker';

const withExamples = (data: SignatureData): SignatureData => ({
  ...data,
  name: localized('Your name'),
  email: 'you@example.com',
  title: localized('Job Title'),
});

/**
 * Scrolls no further than needed. In a strip 300 wide and not yet scrolled, a button at 280 that
 * is 100 wide has its right edge at 385 with the margin, so scrollLeft becomes 85. The offsets fit
 * only if the strip is the button's offset parent.
 */
function showChosen(strip: HTMLElement) {
  const chosen = strip.querySelector<HTMLElement>('.chosen');
  if (!chosen) return;
  const left = chosen.offsetLeft - MARGIN;
  const right = chosen.offsetLeft + chosen.offsetWidth + MARGIN;
  if (left < strip.scrollLeft) strip.scrollLeft = left;
  else if (right > strip.scrollLeft + strip.clientWidth) {
    strip.scrollLeft = right - strip.clientWidth;
  }
}
