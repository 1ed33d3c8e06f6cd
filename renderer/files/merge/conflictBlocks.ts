/** A conflict that git wrote into a text. Lines count from 0; a section ends before its `…End`. */
export interface ConflictBlock {
  readonly startLine: number;
  readonly oursStart: number;
  readonly oursEnd: number;
  /** The common ancestor, where git was told to write it. */
  readonly baseStart?: number;
  readonly baseEnd?: number;
  readonly theirsStart: number;
  readonly theirsEnd: number;
  readonly endLine: number;
}
export type BlockChoice = 'ours' | 'theirs' | 'both';

type Marker = 'start' | 'base' | 'separator' | 'end';
const MARKERS: readonly (readonly [Marker, RegExp])[] = [
  ['start', /^<{7}( .*)?\r?$/],
  ['base', /^\|{7}( .*)?\r?$/],
  ['separator', /^={7}\r?$/],
  ['end', /^>{7}( .*)?\r?$/],
];
function markerOf(line: string | undefined): Marker | undefined {
  // Most lines are none, and this runs with every key.
  if (!line || !'<|=>'.includes(line.charAt(0))) return undefined;
  return MARKERS.find(([, pattern]) => pattern.test(line))?.[0];
}

export function parseConflictBlocks(text: string) {
  const lines = text.split('\n');
  const blocks: ConflictBlock[] = [];
  let malformed = false;
  for (let line = 0; line < lines.length; line++) {
    if (markerOf(lines[line]) !== 'start') continue;
    const block = blockAt(lines, line);
    if (block) {
      blocks.push(block);
      line = block.endLine;
    } else malformed = true;
  }
  return { blocks: blocks as readonly ConflictBlock[], malformed };
}

function blockAt(lines: readonly string[], startLine: number): ConflictBlock | undefined {
  /** The next line that is one of those markers. */
  const next = (from: number, ...markers: readonly Marker[]) => {
    let line = from;
    while (line < lines.length && !markers.includes(markerOf(lines[line]) as Marker)) line++;
    return { line, marker: markerOf(lines[line]) };
  };
  const ours = next(startLine + 1, 'base', 'separator', 'start', 'end');
  const hasBase = ours.marker === 'base';
  const separator = hasBase ? next(ours.line + 1, 'separator', 'start', 'end') : ours;
  if (separator.marker !== 'separator') return undefined;
  const end = next(separator.line + 1, 'end', 'start', 'separator');
  if (end.marker !== 'end') return undefined;
  return {
    startLine,
    oursStart: startLine + 1,
    oursEnd: ours.line,
    ...(hasBase && { baseStart: ours.line + 1, baseEnd: separator.line }),
    theirsStart: separator.line + 1,
    theirsEnd: end.line,
    endLine: end.line,
  };
}

/** The lines that take the place of the whole block, markers included. */
export function resolveBlockLines(text: string, block: ConflictBlock, choice: BlockChoice) {
  const lines = text.split('\n');
  const ours = lines.slice(block.oursStart, block.oursEnd);
  const theirs = lines.slice(block.theirsStart, block.theirsEnd);
  const { startLine, endLine } = block;
  return { startLine, endLine, lines: { ours, theirs, both: [...ours, ...theirs] }[choice] };
}

export function blockSides(text: string, block: ConflictBlock) {
  const lines = text.split('\n');
  const section = (start = 0, end = 0) => lines.slice(start, end).join('\n');
  return {
    ours: section(block.oursStart, block.oursEnd),
    theirs: section(block.theirsStart, block.theirsEnd),
    base: section(block.baseStart, block.baseEnd),
  };
}

/** Where a block stands now. One that was edited meanwhile is not found. */
export const findBlockBySides = (text: string, ours: string, theirs: string) =>
  parseConflictBlocks(text).blocks.find((block) => {
    const sides = blockSides(text, block);
    return sides.ours === ours && sides.theirs === theirs;
  });

export const blockIndexAtLine = (blocks: readonly ConflictBlock[], line: number) =>
  blocks.findIndex(({ startLine, endLine }) => startLine <= line && line <= endLine);
