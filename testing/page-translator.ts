/**
 * Translates the page in which it runs, and whatever comes into it later, as browsers do: each text gives way to another
 * in two elements. Its language is English from right to left.
 */
export function translatePage(): void {
  const leftAlone = 'script, style, textarea, input, [translate=no]';
  const translated = new WeakSet<Text>();
  const translate = (text: Text) => {
    if (translated.has(text) || !/[a-z]{2}/i.test(text.data)) return;
    if (!text.isConnected || text.parentElement!.closest(leftAlone)) return;
    const [outer, inner] = [document.createElement('font'), document.createElement('font')];
    const words = text.data.replace(/[a-z]+/gi, word => `${[...word].reverse().join('')}en`);
    inner.append(words);
    translated.add(inner.firstChild as Text);
    outer.append(inner);
    text.replaceWith(outer);
  };
  const translateAll = () => {
    const texts: Text[] = [];
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) texts.push(walker.currentNode as Text);
    texts.forEach(translate);
  };
  let timer = 0;
  new MutationObserver(() => {
    timer ||= window.setTimeout(() => {
      timer = 0;
      translateAll();
    }, 150);
  }).observe(document.body, { childList: true, subtree: true, characterData: true });
  translateAll();
}
