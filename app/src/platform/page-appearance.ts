/** Whether the page looks dark at this moment, for boxes and menus that are drawn over it. */
export function isPageDark(): boolean {
  // The browser build has two looks, and dark is the one without a choice.
  if (!window.quenbyHost) return localStorage.getItem('quenby.theme') !== 'light';
  const background = document.body && getComputedStyle(document.body).backgroundColor;
  // Any theme may be the active one, also one of the person's own: only its colour tells.
  return brightnessOf(background) === null
    ? matchMedia('(prefers-color-scheme: dark)').matches
    : brightnessOf(background)! < 0.5;
}

/** From 0 to 1; null for a colour that shows what lies behind it. */
function brightnessOf(colour: string): number | null {
  const [red, green, blue, opacity = 1] = (colour.match(/[\d.]+/g) ?? []).map(Number);
  if (blue === undefined || opacity === 0) return null;
  return (0.299 * red! + 0.587 * green! + 0.114 * blue) / 255;
}
