let sandbox: string | undefined;

/**
 * What a frame may do whose document the page writes and listens to. WebKit calls no listener where scripts may
 * not run, not even those of the page around the frame. There they may, so the document has to begin with a
 * policy that forbids its own.
 */
export function frameSandbox(): string {
  return (sandbox ??= isFrameHeard() ? 'allow-same-origin' : 'allow-same-origin allow-scripts');
}

function isFrameHeard(): boolean {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin');
  document.body.append(frame);
  let isHeard = false;
  const inner = frame.contentDocument!;
  inner.addEventListener('click', () => (isHeard = true));
  inner.dispatchEvent(new Event('click'));
  frame.remove();
  return isHeard;
}
