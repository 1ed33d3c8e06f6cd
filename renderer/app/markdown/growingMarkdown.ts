import { closeMarks } from './closeMarks';
import { type Links, type MarkedToken, readMarkdown, type Tokens } from './readMarkdown';

export type MarkdownBlocks = readonly MarkedToken[];
type Container = Tokens.List | Tokens.Table;

/** A list or a table that is longer than this is read row by row while it grows. */
const LONG_BLOCK_CHARS = 2000;
const ROWS_READ_AGAIN = 2;

/** Texts that were read before, such as a message that comes back into view. The latest is the last. */
const known = new Map<string, MarkdownBlocks>();
const KNOWN_CHARS = 500_000;
let knownChars = 0;

function remember(text: string, blocks: MarkdownBlocks): MarkdownBlocks {
  if (!known.delete(text)) knownChars += text.length;
  known.set(text, blocks);
  for (const [oldest] of known) {
    if (knownChars <= KNOWN_CHARS || oldest === text) break;
    known.delete(oldest);
    knownChars -= oldest.length;
  }
  return blocks;
}

/**
 * Reads a text that grows. Each block is read until a later line has ended it, and keeps its identity from then on. So
 * a piece of text costs as much as the last block, however long the text is.
 */
export function createGrowingMarkdown() {
  let text = '';
  let settled: MarkedToken[] = [];
  /** The first rows of a long list or table that still grows. */
  let container: Container | undefined;
  let tableHead = '';
  /** Up to here, the text is in `settled` or in `container`. */
  let end = 0;
  let links: Links = {};
  let latest: { readonly isGrowing: boolean; readonly blocks: MarkdownBlocks } | undefined;
  let linkVersion = 0;

  function read(content: string, isGrowing: boolean): MarkdownBlocks {
    const next = content.includes('\r') ? content.replace(/\r\n?/g, '\n') : content;
    if (latest?.isGrowing === isGrowing && next === text) return latest.blocks;
    const isSameText = text !== '' && next.startsWith(text);
    if (!isSameText) restart();
    text = next;
    // Whoever has watched the text grow keeps the blocks that are on the screen.
    const blocks = isGrowing ? readOn() : (end === 0 && known.get(text)) || readToEnd();
    latest = { isGrowing, blocks };
    return isGrowing ? blocks : remember(text, blocks);
  }

  function restart() {
    settled = [];
    container = undefined;
    tableHead = '';
    end = 0;
    links = {};
  }

  function readToEnd(): MarkdownBlocks {
    const last = readMarkdown(tableHead + text.slice(end), links);
    // A link may stand before the line that defines its target.
    const hasTargets = Object.keys(last.links).length > 0;
    if (hasTargets) linkVersion += 1;
    const blocks = hasTargets && end > 0 ? readMarkdown(text).tokens : withSettled(last.tokens);
    return blocks.filter(isShown);
  }

  function readOn(): MarkdownBlocks {
    const rest = tableHead + text.slice(end);
    const { tokens, links: found } = readMarkdown(closeMarks(rest), links);
    links = found;
    const blocks = withSettled(tokens).filter(isShown);
    settle(tokens, rest.lastIndexOf('\n') + 1);
    return blocks;
  }

  const withSettled = (tokens: MarkdownBlocks) => [...settled, ...joinRows(container, tokens)];

  /** Only whole lines can end a block: a "1" at the end of the text may become the next item of a list. */
  function settle(tokens: MarkdownBlocks, lastLine: number) {
    let start = 0;
    let open = { index: 0, start: 0 };
    for (const [index, { type, raw }] of tokens.entries()) {
      if (start >= lastLine) break;
      if (type !== 'space') open = { index, start };
      start += raw.length;
    }
    if (open.index > 0) {
      settled = [...settled, ...joinRows(container, tokens.slice(0, open.index)).filter(isShown)];
      container = undefined;
      end += open.start - tableHead.length;
      tableHead = '';
    }
    const last = tokens[open.index];
    if (last && last.raw.length > LONG_BLOCK_CHARS) settleRows(last);
  }

  function settleRows(block: MarkedToken) {
    if (block.type === 'list') {
      const items = block.items.slice(0, -ROWS_READ_AGAIN);
      end += items.reduce((chars, { raw }) => chars + raw.length, 0);
      container = joined(container, { ...block, items });
    } else if (block.type === 'table') {
      const rows = block.rows.slice(0, -ROWS_READ_AGAIN);
      const lines = block.raw.split('\n').slice(0, rows.length + 2);
      end += lines.join('\n').length + 1 - tableHead.length;
      tableHead = `${lines.slice(0, 2).join('\n')}\n`;
      container = joined(container, { ...block, rows });
    }
  }

  return {
    read,
    /** Another one means that links may have changed, though their writing has not. */
    linkVersion: () => linkVersion,
  };
}

/** Empty lines and the targets of links are not seen. */
const isShown = ({ type }: MarkedToken) => type !== 'space' && type !== 'def';

function joinRows(first: Container | undefined, tokens: MarkdownBlocks): MarkdownBlocks {
  const [next, ...others] = tokens;
  if (!first) return tokens;
  return next?.type === first.type ? [joined(first, next), ...others] : [first, ...tokens];
}

function joined(first: Container | undefined, next: Container): Container {
  // Blocks are compared by their writing.
  const raw = (first?.raw ?? '') + next.raw;
  if (first?.type === 'list' && next.type === 'list')
    return { ...first, raw, items: [...first.items, ...next.items] };
  if (first?.type === 'table' && next.type === 'table')
    return { ...first, raw, rows: [...first.rows, ...next.rows] };
  return next;
}
