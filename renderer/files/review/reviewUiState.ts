/** What the person opened and closed, for as long as the window lives. */
export interface ReviewUiState {
  readonly open: readonly string[];
  /** Sides and folders. */
  readonly collapsed: readonly string[];
  /** The rows that were there last time: only new ones open by themselves. */
  readonly seen: readonly string[];
}

const keyOf = (cwd: string) => `brenvik-review-ui:${cwd}`;
const texts = (value: unknown) =>
  Array.isArray(value) ? value.filter((one) => typeof one === 'string') : [];

export function loadReviewUiState(cwd: string): ReviewUiState {
  let stored: Record<string, unknown> = {};
  try {
    stored = Object(JSON.parse(sessionStorage.getItem(keyOf(cwd)) ?? '{}'));
  } catch {
    // Nothing is open then.
  }
  return { open: texts(stored.open), collapsed: texts(stored.collapsed), seen: texts(stored.seen) };
}

export function saveReviewUiState(cwd: string, { open, collapsed, seen }: ReviewUiState): void {
  const kept = {
    open: open.slice(0, 200),
    collapsed: collapsed.slice(0, 200),
    seen: seen.slice(-500),
  };
  try {
    sessionStorage.setItem(keyOf(cwd), JSON.stringify(kept));
  } catch {
    // Without room for it, the next visit starts closed.
  }
}
