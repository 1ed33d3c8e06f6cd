import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { type ParsedDiff, parseUnifiedDiff } from './unifiedDiff';

/** What a view holds of one file's changes, staged or not. */
export interface FileDiffState extends ParsedDiff {
  readonly state: 'loading' | 'ready' | 'error';
  /** Stands in place of the rows. */
  readonly note: string | null;
  /** Differs when the diff does: a view that compares it keeps its rows, and what was picked in them. */
  readonly raw: string;
}

const NO_ROWS: ParsedDiff = { rows: [], hunks: [], added: 0, removed: 0 };
export const emptyDiffState: FileDiffState = { ...NO_ROWS, state: 'loading', note: null, raw: '' };

export async function loadFileDiff(
  repository: string,
  path: string,
  staged = false,
): Promise<FileDiffState> {
  const answer = await ask(bridge.git?.diff(repository, path, staged), 'Diff unavailable.');
  if (!answer.success) {
    const note = answer.error || 'Diff unavailable.';
    return { ...NO_ROWS, state: 'error', note, raw: `!${note}` };
  }
  if (answer.isBinary) {
    const note = `${answer.isImage ? 'Image' : 'Binary'} file — no text diff.`;
    return { ...NO_ROWS, state: 'ready', note, raw: '\0binary' };
  }
  const parsed = parseUnifiedDiff(answer.diff);
  const note = parsed.rows.length > 0 ? null : 'No line changes against HEAD.';
  return { ...parsed, state: 'ready', note, raw: answer.diff };
}
