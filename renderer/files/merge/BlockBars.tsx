/*
 * Puts a bar of resolve buttons into the editor at every conflict block. An effect registers one
 * Monaco content widget per block, each around an empty div, and hands those divs to React state.
 * The render then fills them through portals, so the bars stay in this React tree and get fresh
 * props. The bars hold no state and change no text themselves: a press goes to `onResolve` or
 * `onAskAi` together with its block.
 */
import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { Button } from '../../app/controls/Button';
import type { Editor } from '../editor/CodeEditor';
import type { BlockChoice, ConflictBlock } from './conflictBlocks';
import { type MergeSides, sideLabel } from './mergeSides';
import type { MergeWork } from './useConflict';

interface BlockBarsProps {
  editor: Editor;
  blocks: readonly ConflictBlock[];
  current: number;
  sides: MergeSides;
  busy: MergeWork;
  onResolve: (block: ConflictBlock, choice: BlockChoice) => void;
  onAskAi: (block: ConflictBlock) => void;
}

/** The buttons of each conflict, over its first marker. The editor moves them with its text. */
export function BlockBars({ editor, blocks, ...bars }: BlockBarsProps) {
  const [places, setPlaces] = useState<readonly HTMLElement[]>([]);
  // Cleanup takes the old widgets out before the new ones go in. Ids come from the index alone, so
  // without it `merge-block-0` would be registered twice when `blocks` changes.
  useEffect(() => {
    const widgets = blocks.map(({ startLine }, place) => {
      const node = document.createElement('div');
      return {
        getId: () => `merge-block-${place}`,
        getDomNode: () => node,
        getPosition: () => ({
          position: { lineNumber: startLine + 1, column: 1 },
          preference: [0], // on the line itself, in the editor's numbers
        }),
      };
    });
    for (const widget of widgets) editor.addContentWidget(widget);
    setPlaces(widgets.map((widget) => widget.getDomNode()));
    return () => {
      for (const widget of widgets) editor.removeContentWidget(widget);
    };
  }, [editor, blocks]);

  return blocks.map((block, place) => {
    // The effect runs after the render, so a first render, or one with more blocks than before,
    // finds no div here and draws no bar until `setPlaces` renders again.
    const node = places[place];
    return (
      node &&
      createPortal(<BlockBar {...bars} block={block} isCurrent={place === bars.current} />, node)
    );
  });
}

type BlockBarProps = Omit<BlockBarsProps, 'editor' | 'blocks' | 'current'> & {
  block: ConflictBlock;
  isCurrent: boolean;
};

function BlockBar({ block, isCurrent, sides, busy, onResolve, onAskAi }: BlockBarProps) {
  const ours = sideLabel(sides.ours);
  const theirs = sideLabel(sides.theirs);
  // Work of any kind on the file disables the choices in every bar, not just in the one that was
  // pressed.
  const choice = (value: BlockChoice, label: string, tip: string) => (
    <Button
      small
      kind="quiet"
      title={tip}
      disabled={busy !== undefined}
      onClick={() => onResolve(block, value)}
    >
      {label}
    </Button>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press on its buttons leaves the cursor in the text
    <div
      className="merge-bar"
      data-current={isCurrent || undefined}
      onMouseDown={(event) => event.preventDefault()}
    >
      {choice('ours', `Keep ${ours.short.toLowerCase()}`, `Keep ${ours.long}`)}
      {choice('theirs', `Take ${theirs.short.toLowerCase()}`, `Take ${theirs.long}`)}
      {choice('both', 'Both', `${ours.short} first, then ${theirs.short.toLowerCase()}`)}
      <Button
        small
        kind="quiet"
        icon="star"
        title="Ask the model to merge this block"
        busy={busy === 'ai' && 'AI'}
        disabled={busy !== undefined}
        onClick={() => onAskAi(block)}
      >
        AI
      </Button>
    </div>
  );
}
