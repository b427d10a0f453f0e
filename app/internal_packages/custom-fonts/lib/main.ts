/**
 * The faces come with the style sheet. Messages are measured as soon as they are written, and would jump
 * if their letters came later: those that most messages need are loaded ahead.
 */
export function activate(): void {
  for (const weight of [400, 600]) void document.fonts.load(`${weight} 14px Umbrine-Pro`);
}

export function deactivate(): void {}
