/** What the page shows until the client is there, and when it cannot go on. */

export function bootElement<Kind extends HTMLElement = HTMLElement>(id: string): Kind {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The page has no element "${id}"`);
  return element as Kind;
}

export function setStatus(text: string): void {
  bootElement('status').textContent = text;
}

/** Nothing else can be used any more: somebody would go on writing in a draft above it, and lose that. */
export function showBootCard(): void {
  const boot = bootElement('boot');
  for (const element of document.body.children) {
    if (element !== boot)
      (element as HTMLElement).style.setProperty('display', 'none', 'important');
  }
  boot.hidden = false;
}

/** Things are added in their order. */
export function addToBootCard(...elements: readonly HTMLElement[]): void {
  bootElement('boot')
    .querySelector('.boot-card')!
    .append(...elements);
}

export function bootButton(label: string, act: (button: HTMLButtonElement) => void) {
  const button = document.createElement('button');
  Object.assign(button, { type: 'button', className: 'boot-action', textContent: label });
  button.addEventListener('click', () => act(button));
  return button;
}

/** It goes when it is pressed. */
export function appendBootButton(label: string, act: () => void): void {
  addToBootCard(
    bootButton(label, button => {
      button.remove();
      act();
    }),
  );
}
