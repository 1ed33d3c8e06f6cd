/*
 * Keeps each change that waits for the user's decision in a JSON file of its own, and carries it
 * out once it is approved. `propose` writes the file and returns the card for the chat. `resolve`
 * reads it back, acts on the stored change and not on what the caller says of it, and stores the
 * outcome. Since all this is on disk, a decision can come after a restart, and a repeated one is
 * answered from the stored outcome.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  createTurns,
  failure,
  type RequestedAction,
  type RequestedActionStatus,
  type Result,
} from '@brenvik/shared-types';
import { errorCodeOf, PRIVATE_FILE, PRIVATE_FOLDER, writeFileWholeSync } from '@brenvik/state';
import { readTextFile } from '../files/textFile';
import { contentAt } from '../snapshots/contentName';
import type { Snapshots } from '../snapshots/snapshots';
import { lineOf, type PlannedChange, withoutLines } from './planChanges';
import { isRequestId } from './turnJournal';

/** One action that a model asked for. It stays until its chat is deleted, so that it is carried out only once. */
interface StoredAction {
  /**
   * Has to match the chat that decides; otherwise the action counts as unknown.
   */
  readonly sessionId: string;
  readonly folder: string;
  /**
   * Once settled, its `content` is null even for a new file, so it no longer tells a deletion from
   * a creation.
   */
  readonly change: PlannedChange;
  readonly summary: string;
  readonly status: RequestedActionStatus;
  /** What the user was told. */
  readonly outcome?: string;
}
const LINE_CHARS = 100;

type Decision = 'approve' | 'reject';
interface ActionNews {
  readonly status: RequestedActionStatus;
  readonly summary: string;
  readonly detail: string;
}

/** What the change does, for the card on which the user decides, and what it did. */
function wordsFor({ path, content, line }: PlannedChange): readonly [string, string] {
  if (line) {
    const place = `line ${line.number} from ${path}`;
    const text = line.text.trim().slice(0, LINE_CHARS);
    return [`Remove ${place}${text && `: ${text}`}`, `Removed ${place}.`];
  }
  // Content without a line means a new file, since edits of existing files are offered as a patch
  // instead.
  return content === null
    ? [`Delete ${path}`, `Deleted ${path}.`]
    : [`Create ${path}`, `Created ${path}.`];
}

export const actionsFolder = (stateDir: string) => join(stateDir, 'chat-actions');

/** Deletions and new files, which wait for the user's decision. */
export function openRequestedActions(stateDir: string, snapshots: Snapshots) {
  // Decisions run one after another, so that two approvals at once cannot both find the action
  // still open.
  const inTurn = createTurns();
  const fileOf = (requestId: string) => join(actionsFolder(stateDir), `${requestId}.json`);

  function read(requestId: unknown): StoredAction | undefined {
    // The ID becomes part of a file name, so its form is checked before a path is built.
    if (!isRequestId(requestId)) return undefined;
    try {
      return JSON.parse(readFileSync(fileOf(requestId), 'utf8'));
    } catch (error) {
      // A missing file is ordinary, for example after its chat was deleted. Other errors are
      // logged, but the caller sees both as unknown.
      if (errorCodeOf(error) !== 'ENOENT') console.error(`[chat] ${fileOf(requestId)} is broken.`);
      return undefined;
    }
  }
  function write(requestId: string, action: StoredAction): void {
    mkdirSync(actionsFolder(stateDir), { recursive: true, mode: PRIVATE_FOLDER });
    writeFileWholeSync(fileOf(requestId), JSON.stringify(action), PRIVATE_FILE);
  }

  /** Changes the file only while it holds what it held when the user was asked. */
  async function carryOut({ folder, change }: StoredAction): Promise<Result> {
    const { path, line } = change;
    let { replaced, content } = change;
    const changed = failure(`${path} has changed since.`);
    if (line) {
      // The line is found again by its number and text, so the rest of the file may have changed.
      // The new content is built from what is there now, which keeps those other changes.
      const now = await readTextFile(join(folder, path)).catch(() => undefined);
      if (!now?.success || lineOf(now.content, line.number) !== line.text) return changed;
      // The stored name would no longer match after an edit elsewhere in the file.
      replaced = await contentAt(join(folder, path));
      content = withoutLines(now.content, [line.number]);
    }
    // `restore` takes contents by name, so new content has to be kept first. A deletion has none.
    const kept = content === null ? undefined : await snapshots.keep(folder, content, replaced);
    if (kept && !kept.success) return kept;
    const wanted = { [path]: kept?.content ?? null };
    const answer = await snapshots.restore(folder, wanted, { [path]: replaced });
    if (!answer.success) return answer;
    return answer.skipped.length > 0 ? changed : { success: true };
  }

  return {
    /** The action as the chat shows it. */
    propose(
      sessionId: string,
      requestId: string,
      folder: string,
      change: PlannedChange,
    ): RequestedAction {
      const { path, content, line } = change;
      const [summary] = wordsFor(change);
      // Stored before the card is returned, so that a decision always finds the action on disk.
      write(requestId, { sessionId, folder, change, summary, status: 'proposed' });
      const shared = { requestId, targetPath: path, summary, status: 'proposed' } as const;
      if (line) return { ...shared, kind: 'delete', mode: 'line', lineNumber: line.number };
      if (content === null) return { ...shared, kind: 'delete', mode: 'file' };
      return { ...shared, kind: 'file-write', files: [{ path, content }] };
    },

    /** Asked again, for example by a second window, it answers as before and changes nothing. */
    resolve: (
      sessionId: string,
      requestId: unknown,
      decision: Decision,
      tell: (news: ActionNews) => void,
    ): Promise<Result<{ readonly confirmation?: string }>> =>
      inTurn(async () => {
        const stored = read(requestId);
        // `read` has checked the ID already; here the check also narrows its type for `write`
        // below.
        if (!isRequestId(requestId) || stored?.sessionId !== sessionId)
          return failure('This action is no longer known. Ask for it again.');
        const { change, summary } = stored;
        let { status, outcome = '' } = stored;
        if (status === 'proposed') {
          const answer = decision === 'approve' ? await carryOut(stored) : undefined;
          // A failed attempt is final too: it is stored as "failed" and not tried again.
          status = !answer ? 'rejected' : answer.success ? 'executed' : 'failed';
          const where = change.line ? `line ${change.line.number} in ${change.path}` : change.path;
          outcome = !answer
            ? `Cancelled. I left ${where} unchanged.`
            : answer.success
              ? wordsFor(change)[1]
              : answer.error;
          // Only the outcome is asked for again.
          const settled = { ...change, content: null };
          write(requestId, { ...stored, change: settled, status, outcome });
          tell({ status, summary, detail: outcome });
        }
        // Approving twice confirms twice. Approving after a rejection fails with "Decided before:
        // …", and after a failure with the old error.
        const isAsWished = status === (decision === 'approve' ? 'executed' : 'rejected');
        if (!isAsWished)
          return failure(status === 'failed' ? outcome : `Decided before: ${outcome}`);
        return { success: true, ...(status === 'executed' && { confirmation: outcome }) };
      }),
  };
}
export type RequestedActions = ReturnType<typeof openRequestedActions>;
