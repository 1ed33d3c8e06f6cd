/*
 * Turns conflict blocks into Monaco decorations, computed from the blocks and the current index
 * alone. Each block gives coloured lines for its markers and sides, and the current one gets an
 * extra entry for its edge.
 */
import type { editor } from 'monaco-editor/editor';
import type { ConflictBlock } from './conflictBlocks';

/** Whole lines, in the colours of their sides; the block that the cursor is in has a bar at its edge. */
export function blockDecorations(
  blocks: readonly ConflictBlock[],
  current: number,
): editor.IModelDeltaDecoration[] {
  return blocks.flatMap((block, place) => {
    const { startLine, oursEnd, baseStart, theirsStart, endLine } = block;
    // Takes inclusive lines counted from 0 and adds 1 for Monaco. An empty side gives nothing:
    // `oursStart` 5 with `oursEnd` 5 asks for 5 to 4.
    const lines = (className: string, from: number, to = from, more = {}) =>
      to < from
        ? []
        : [
            {
              range: {
                startLineNumber: from + 1,
                startColumn: 1,
                endLineNumber: to + 1,
                endColumn: 1,
              },
              options: { isWholeLine: true, className, ...more },
            },
          ];
    const dim = { inlineClassName: 'merge-marker-text' };
    const overviewRuler = {
      color: place === current ? '#e0a84dcc' : '#e0a84d66',
      position: 2, // the editor's number for the lane in the middle
    };
    return [
      ...lines('merge-marker', startLine, startLine, { ...dim, overviewRuler }),
      ...lines('merge-ours', block.oursStart, oursEnd - 1),
      ...(baseStart === undefined
        ? []
        : [
            ...lines('merge-marker', oursEnd, oursEnd, dim),
            ...lines('merge-base', baseStart, theirsStart - 2),
          ]),
      ...lines('merge-marker', theirsStart - 1, theirsStart - 1, dim),
      ...lines('merge-theirs', theirsStart, endLine - 1),
      ...lines('merge-marker', endLine, endLine, dim),
      ...(place === current
        ? lines('', startLine, endLine, { linesDecorationsClassName: 'merge-current' })
        : []),
    ];
  });
}
