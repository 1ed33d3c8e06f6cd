import type { PullRequest } from '@brenvik/shared-types';

export const isOpen = ({ state, mergedAt }: Pick<PullRequest, 'state' | 'mergedAt'>) =>
  state.toLowerCase() === 'open' && !mergedAt;

export function prStateLabel(
  pull: Pick<PullRequest, 'state' | 'mergedAt' | 'isDraft'>,
): 'Merged' | 'Draft' | 'Open' | 'Closed' {
  if (pull.mergedAt) return 'Merged';
  if (pull.isDraft) return 'Draft';
  return isOpen(pull) ? 'Open' : 'Closed';
}

/** An age that is never "now" and says days up to any number: "5m", "3h", "12d". */
export function prAge(time: string, now = Date.now()): string {
  const elapsed = now - Date.parse(time);
  if (Number.isNaN(elapsed)) return '';
  const minutes = Math.round(elapsed / 60_000);
  if (minutes < 60) return `${Math.max(minutes, 1)}m`;
  const hours = Math.round(minutes / 60);
  return hours < 48 ? `${hours}h` : `${Math.round(hours / 24)}d`;
}

/** A name or a password in an address can make one site look like another. */
export function safeHttpsUrl(address: string | undefined): string | undefined {
  const url = URL.parse(address ?? '');
  return url?.protocol === 'https:' && !url.username && !url.password ? url.href : undefined;
}

const MOST_LINES = 4000;

export function prDiffLines(diff: string) {
  const lines = diff.split('\n');
  const kindOf = (line: string) => {
    if (/^(\+\+\+|---|diff )/.test(line)) return 'file';
    if (line.startsWith('@@')) return 'hunk';
    if (line.startsWith('+')) return 'added';
    return line.startsWith('-') ? 'removed' : undefined;
  };
  return {
    lines: lines.slice(0, MOST_LINES).map((text) => ({ text, kind: kindOf(text) })),
    isCut: lines.length > MOST_LINES,
  };
}
