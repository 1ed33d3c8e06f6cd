/*
 * Keeps the parsed conflicts of an editor text up to date and replaces blocks with a chosen side
 * or a model's answer. Every edit goes through replaceLines into the text itself; the change event
 * then parses again, and the view follows from that. Work with the model shares the busy flag and
 * the error of the conflict, so it does not start while a git action runs, nor the other way
 * round.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import type { EditorText } from '../editor/sharedTexts';
import {
  type BlockChoice,
  blockSides,
  type ConflictBlock,
  findBlockBySides,
  parseConflictBlocks,
  resolveBlockLines,
} from './conflictBlocks';
import type { Conflict } from './useConflict';

const CONTEXT_LINES = 12;

interface Parsed {
  readonly blocks: readonly ConflictBlock[];
  readonly malformed: boolean;
}
/** While lines are only typed in, what stands over the text stays as it is. */
const isSame = (one: Parsed, other: Parsed) => JSON.stringify(one) === JSON.stringify(other);

/** The conflicts in a text, and the ways to settle them. Each is a step that Undo takes back. */
export function useMergeText(text: EditorText, path: string, conflict: Conflict) {
  const [parsed, setParsed] = useState(() => parseConflictBlocks(text.getValue()));
  const [progress, setProgress] = useState<{ readonly done: number; readonly total: number }>();
  // One object for the life of the view, changed in place: a loop started in an earlier render
  // still sees stopAi, which a new state value would not reach.
  const [stopping] = useState({ isAsked: false });
  const { busy, setBusy, setError } = conflict;

  // Reads the latest parsed value without being a dependency, so the listener below is not
  // replaced with each change.
  const parse = useEffectEvent(() => {
    const next = parseConflictBlocks(text.getValue());
    if (!isSame(parsed, next)) setParsed(next);
  });
  useEffect(() => {
    // The text may have changed since the first render, or be another one by now.
    parse();
    const listening = text.onDidChangeContent(() => parse());
    return () => listening.dispose();
  }, [text]);

  /** Both lines count from 0 and go, with what is between them. */
  function replaceLines(first: number, last: number, lines: readonly string[]) {
    const lineEnd = text.getEOL();
    const isLast = last + 1 >= text.getLineCount();
    // Lines split at "\n" may still carry a "\r", which would be doubled by the line end added
    // here. No lines at all give an empty text, and the block just goes.
    const plain = lines.map((line) => line.replace(/\r$/, '') + lineEnd).join('');
    const range = {
      startLineNumber: first + 1,
      startColumn: 1,
      endLineNumber: isLast ? last + 1 : last + 2,
      endColumn: isLast ? text.getLineMaxColumn(last + 1) : 1,
    };
    // The stops before and after keep this edit from joining with typing around it in one Undo
    // step.
    text.pushStackElement();
    // An editor that is read-only meanwhile would refuse the edit; its text does not.
    text.pushEditOperations(
      [],
      [{ range, text: isLast ? plain.slice(0, -lineEnd.length) : plain }],
      () => null,
    );
    text.pushStackElement();
  }

  function resolve(block: ConflictBlock, choice: BlockChoice) {
    const { startLine, endLine, lines } = resolveBlockLines(text.getValue(), block, choice);
    replaceLines(startLine, endLine, lines);
    setError(undefined);
  }

  /** Answers whether the model's words stand in the text now. */
  async function askModel(block: ConflictBlock): Promise<boolean> {
    // The sides are remembered as they are now, since line numbers may be out of date when the
    // answer comes.
    const before = text.getValue();
    const lines = before.split('\n');
    const sides = blockSides(before, block);
    const { startLine, endLine } = block;
    const refused = 'The model did not return a resolution.';
    const answer = await ask(
      bridge.ai?.resolveConflictBlock?.(
        sides,
        lines.slice(Math.max(startLine - CONTEXT_LINES, 0), startLine).join('\n'),
        lines.slice(endLine + 1, endLine + 1 + CONTEXT_LINES).join('\n'),
        path,
      ),
      refused,
    );
    // The text can be closed during the wait, and then there is nothing to write to.
    if (text.isDisposed()) return false;
    if (!answer.success) {
      setError(answer.error || refused);
      return false;
    }
    const now = findBlockBySides(text.getValue(), sides.ours, sides.theirs);
    if (!now) {
      setError(
        'That conflict changed while the model was answering, so its answer was not applied.',
      );
      return false;
    }
    const resolved = answer.resolved.replaceAll('\r\n', '\n').split('\n');
    // Models like to end with a line break, which would leave blank lines behind. "x\n\n" becomes
    // the one line "x"; an empty answer stays one empty line.
    while (resolved.length > 1 && resolved.at(-1) === '') resolved.pop();
    replaceLines(now.startLine, now.endLine, resolved);
    return true;
  }

  return {
    ...parsed,
    progress,
    resolve,
    resolveAll(choice: BlockChoice) {
      // From the bottom up, so that the lines above keep their numbers.
      for (const block of parseConflictBlocks(text.getValue()).blocks.toReversed())
        resolve(block, choice);
    },
    async resolveWithAi(block: ConflictBlock) {
      if (busy) return;
      setBusy('ai');
      setError(undefined);
      await askModel(block);
      setBusy(undefined);
    },
    async resolveAllWithAi() {
      const total = parsed.blocks.length;
      if (busy || total === 0) return;
      setBusy('ai-all');
      setError(undefined);
      stopping.isAsked = false;
      // Takes the first block of the fresh text each time, because a settled one is gone and has
      // moved the rest. A failure ends the loop, or the same block would be asked about again and
      // again. Stopping works between blocks: an answer already awaited is still applied.
      for (let done = 0; !stopping.isAsked; done++) {
        setProgress({ done, total });
        const [next] = parseConflictBlocks(text.getValue()).blocks;
        if (!next || !(await askModel(next))) break;
      }
      setProgress(undefined);
      setBusy(undefined);
    },
    stopAi() {
      stopping.isAsked = true;
    },
  };
}
export type MergeTextActions = ReturnType<typeof useMergeText>;
