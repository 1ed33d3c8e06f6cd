/*
 * Finds a text in an element and registers the places as one named CSS highlight, which leaves the
 * DOM as React drew it.
 */
import { queryPattern } from '../../workspace/terminal/pickerSearch';

const NAME = 'chat-found';

/** Marks the text wherever it stands in the element, without changing the element. Returns the first place. */
export function markText(element: Element | null, text: string): Range | undefined {
  const wanted = text.trim();
  const ranges: Range[] = [];
  if (element && wanted) {
    const pattern = queryPattern(wanted, 'g');
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      // Each text node is searched alone, so a text that runs across two elements is not found.
      for (const match of (node.textContent ?? '').matchAll(pattern)) {
        const range = new Range();
        range.setStart(node, match.index);
        range.setEnd(node, match.index + match[0].length);
        ranges.push(range);
      }
    }
  }
  // Setting the name replaces the marks of the previous search. Where the browser has no
  // highlights, the first range is still returned for scrolling.
  if (ranges.length > 0) CSS.highlights?.set(NAME, new Highlight(...ranges));
  else CSS.highlights?.delete(NAME);
  return ranges[0];
}
