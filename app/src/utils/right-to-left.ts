const RIGHT_TO_LEFT =
  /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u;

/** Whether the first letter is of a script that runs from right to left. */
export const isRightToLeft = (text: string) => RIGHT_TO_LEFT.test(text);
