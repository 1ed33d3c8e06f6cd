const NAME = 'chat-found';

/** Marks the text wherever it stands in the element, without changing the element. Returns the first place. */
export function markText(element: Element | null, text: string): Range | undefined {
  const wanted = text.trim().toLocaleLowerCase();
  const ranges: Range[] = [];
  if (element && wanted) {
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      const content = node.textContent?.toLocaleLowerCase() ?? '';
      for (let at = content.indexOf(wanted); at >= 0; at = content.indexOf(wanted, at + 1)) {
        const range = new Range();
        range.setStart(node, at);
        range.setEnd(node, Math.min(at + wanted.length, node.textContent?.length ?? 0));
        ranges.push(range);
      }
    }
  }
  if (ranges.length > 0) CSS.highlights?.set(NAME, new Highlight(...ranges));
  else CSS.highlights?.delete(NAME);
  return ranges[0];
}
