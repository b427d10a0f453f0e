import { refuseStrayFiles } from '../platform/stray-files';
import { frameSandbox } from './evented-frame/frame-sandbox';

/** What it brings along itself, and nothing else. */
const POLICY = "default-src 'none'; img-src data:; style-src 'unsafe-inline'";

const STYLE = `
  body { margin: 48px; background: #ffffff; color: #222222; font: 15px/1.5 sans-serif; }
  img { max-width: 100%; }
  img:not([src^='data:']) { display: none; }
`;

/** Mail has tables for its layout. */
const STYLE_OF_MAIL = 'body { margin: 24px; }';
const STYLE_OF_DOCUMENT = `
  table { border-collapse: collapse; }
  td, th { padding: 4px 8px; border: 1px solid #cccccc; vertical-align: top; }
`;

interface DocumentPageProps {
  readonly html: string;
  readonly isMail?: boolean;
}

/** An attachment as a page on which nothing runs and no link leads anywhere. */
export function DocumentPage({ html, isMail = false }: DocumentPageProps) {
  return (
    <iframe
      className="attachment-preview-document"
      sandbox={frameSandbox()}
      srcDoc={pageOf(html, isMail ? STYLE_OF_MAIL : STYLE_OF_DOCUMENT)}
      onLoad={({ currentTarget }) => {
        passOnKeys(currentTarget);
        refuseStrayFiles(currentTarget.contentDocument!);
        // So that the keys scroll it.
        currentTarget.focus();
      }}
    />
  );
}

/** What shows the page closes by one of them, wherever the focus is. */
function passOnKeys(frame: HTMLIFrameElement) {
  frame.contentDocument!.addEventListener('keydown', ({ key }) =>
    frame.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })),
  );
}

function pageOf(html: string, style: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const link of body.querySelectorAll('[href]')) link.removeAttribute('href');
  return `<meta http-equiv="Content-Security-Policy" content="${POLICY}"><style>${STYLE}${style}</style>${body.innerHTML}`;
}
