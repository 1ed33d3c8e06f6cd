/*
 * Answers a request to edit a selection: it marks the selection in its file, asks a model, and
 * brings the answer into the form of the selected text. `running` holds the abort controller of
 * each client's edit. A new edit, a cancel, a client that leaves and the stop of the service all
 * abort through it.
 */
import { failure, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { createTextWriter, unwrapped } from './createTextWriter';

/**
 * Counted for each side of the selection, so the surroundings come to at most 30,000 characters.
 */
const AROUND_CHARS = 15_000;
const STOPPED = failure('Stopped.');

/** The file around the selection, with the selection marked. */
function withSelection(content: string, selected: string): string {
  const at = content.indexOf(selected);
  if (at < 0) return `${content.slice(0, 2 * AROUND_CHARS)}\n<selected>${selected}</selected>`;
  const end = at + selected.length;
  // Without `Math.max` a negative start would make `slice` count from the end of the file.
  const before = content.slice(Math.max(at - AROUND_CHARS, 0), at);
  return `${before}<selected>${selected}</selected>${content.slice(end, end + AROUND_CHARS)}`;
}

/** Models leave out the line break at the end of what they were given, and write plain ones. */
function likeSelection(text: string, selected: string): string {
  // The white space at the end comes from the selection, not from the answer. With "beans\r\n"
  // selected, the answer "peas\nbeans" becomes "peas\r\nbeans\r\n".
  const [end = ''] = /\s*$/.exec(selected) ?? [];
  const whole = text.trimEnd() + end;
  return selected.includes('\r\n') ? whole.replace(/\r?\n/g, '\r\n') : whole;
}

/** Lets a model change a selected piece of a file. Each client has one such edit at a time. */
export function startInlineEdits(core: HostCore): Stop {
  const { router, clients } = core;
  const writer = createTextWriter(core);
  const running = new Map<string, AbortController>();

  function cancel(clientId: string): void {
    running.get(clientId)?.abort();
    running.delete(clientId);
  }
  return stopAll([
    () => [...running.keys()].forEach(cancel),
    clients.onLeave(cancel),
    router.register(IPC.ai.cancelInlineEdit, ({ clientId }) => cancel(clientId)),
    router.register(
      IPC.ai.inlineEdit,
      async (context, selected, instruction, content, language, filePath, chosen) => {
        const { clientId } = context;
        cancel(clientId);
        if (!instruction.trim()) return failure('Say what should change.');
        const edit = new AbortController();
        running.set(clientId, edit);
        const order = {
          instructions:
            'You edit a piece of a file as the user says. Answer with the new text of the piece between <selected> and </selected> alone, with its indentation: no comment, no tags, no other part of the file. If nothing of it stays, answer with an empty code fence.',
          prompt: `File: ${filePath} (${language})\n${withSelection(content, selected)}\n\nThe user says: ${instruction}`,
          signal: edit.signal,
        };
        const answer = await (chosen
          ? writer.writeWith(chosen, order)
          : writer.write(context, 'inlineEdit', order));
        // This has to come before the delete: after an abort the entry may already belong to the
        // client's next edit, which could then no longer be cancelled.
        if (edit.signal.aborted) return STOPPED;
        running.delete(clientId);
        if (!answer.success) return answer;
        const text = unwrapped(answer.text).replace(/^<selected>|<\/selected>$/g, '');
        return { success: true as const, code: likeSelection(text, selected) };
      },
    ),
  ]);
}
