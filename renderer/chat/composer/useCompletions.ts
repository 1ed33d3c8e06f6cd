/*
 * Finds the word at the caret that can be completed, collects the rows for it and applies the one
 * chosen. The trigger decides which source of files `useMentionFiles` reads, and its answer and
 * the open terminals become the rows. A choice either joins the draft as a reference or terminal,
 * with its word removed, or is written into the text. The highlighted row is stored with its word,
 * so typing on needs no reset.
 */
import { useLayoutEffect, useMemo, useState } from 'react';
import { wrapIndex } from '../../app/controls/arrows';
import { useStorePart } from '../../app/store';
import { listTerminalRefs } from '../../app/terminalRefs';
import { changeChatDraft, chatDraft } from '../runtime/chatDrafts';
import { type CompletionRow, completionRows, completionTrigger } from './completions';
import {
  type EditedText,
  insertCompletion,
  parseFileQuery,
  removeCompletion,
} from './composerText';
import { useHeldArrows } from './useHeldArrows';
import { useMentionFiles } from './useMentionFiles';

interface CompletionOptions {
  chatId: string;
  cwd: string;
  text: string;
  caret: number;
  isEnabled: boolean;
  onEdit: (edited: EditedText) => void;
}

/** The menu of what the word at the caret can become. */
export function useCompletions({ chatId, cwd, text, caret, isEnabled, onEdit }: CompletionOptions) {
  // While disabled there is no `kind`, and from that follow no rows, no file requests and no held
  // arrows.
  const found = isEnabled ? completionTrigger(text, caret) : undefined;
  const { kind, query = '', start = 0, end = 0 } = found ?? {};
  // Undefined for other kinds of completion, which keeps `useMentionFiles` from loading anything.
  const source = kind === 'file' ? parseFileQuery(query).source : undefined;
  const { index, changes, isLoading, error } = useMentionFiles(cwd, source);
  const [terminals, setTerminals] = useState<ReturnType<typeof listTerminalRefs>>([]);
  // Not while rendering: a terminal asks its component for its title.
  useLayoutEffect(() => {
    if (kind === 'file') setTerminals(listTerminalRefs());
  }, [kind]);
  const attached = useStorePart(chatDraft(chatId), (draft) => draft.terminals);
  const rows = useMemo(() => {
    if (!kind) return [];
    // A terminal that the draft already has is not offered again.
    const others = terminals.filter(({ id }) => !attached.some((one) => one.id === id));
    return completionRows({ kind, query }, { index, changes, terminals: others });
  }, [kind, query, index, changes, terminals, attached]);

  // Another word begins at the first row.
  const word = `${kind} ${query}`;
  const [move, setMove] = useState({ word, position: 0 });
  // The list can shrink under the highlight: position 5 with 3 rows left gives 2, and with no rows
  // 0. A position stored for another word counts as 0.
  const active = move.word === word ? Math.min(move.position, Math.max(rows.length - 1, 0)) : 0;
  const pressArrow = useHeldArrows(kind !== undefined, (step) =>
    setMove({ word, position: wrapIndex(active, step, rows.length) }),
  );

  /** Answers the text after it. After a folder the menu goes on with what is in there. */
  function choose(row: CompletionRow): EditedText & { readonly goesOn: boolean } {
    const range = { start, end };
    const { references } = chatDraft(chatId).snapshot();
    const { path, terminalId } = row;
    // A path that is already referenced is not added twice, but its word still leaves the text
    // below.
    if (terminalId)
      changeChatDraft(chatId, { terminals: [...attached, { id: terminalId, title: row.label }] });
    else if (path && !references.includes(path))
      changeChatDraft(chatId, { references: [...references, path] });

    // These rows lead to further rows, so the flag given to `insertCompletion` is false for them.
    const goesOn = row.kind === 'folder' || row.kind === 'source';
    const edited =
      terminalId || path
        ? removeCompletion(text, range)
        : insertCompletion(text, range, row.insertText, !goesOn);
    onEdit(edited);
    return { ...edited, goesOn };
  }
  return {
    kind,
    source,
    rows,
    active,
    isLoading,
    error,
    pressArrow,
    choose,
    // Stored with the present word, as the arrows do, so the next word ignores it.
    setActive: (position: number) => setMove({ word, position }),
  };
}
export type Completions = ReturnType<typeof useCompletions>;
