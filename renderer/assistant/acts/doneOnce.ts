const KEY = 'brenvik-assistant-acts';
const KEPT = 200;

/** What was answered for each act of this window, the latest last. Null: it was begun, and nobody knows how it ended. */
type Answers = Map<string, unknown>;

/** The page may be loaded again while an act is under way. */
function readAnswers(): Answers {
  try {
    return new Map(JSON.parse(sessionStorage.getItem(KEY) ?? '[]'));
  } catch {
    return new Map();
  }
}
const answers = readAnswers();
const underWay = new Set<string>();

function keep(id: string, answer: unknown): void {
  answers.delete(id);
  answers.set(id, answer);
  for (const oldest of [...answers.keys()].slice(0, -KEPT)) answers.delete(oldest);
  try {
    sessionStorage.setItem(KEY, JSON.stringify([...answers]));
  } catch {
    // Then only this page remembers it.
  }
}

/**
 * Does an act once, also when it is asked for again after a broken connection. The second time, the first answer comes
 * again. Undefined: the act is still under way, and its answer will come.
 */
export async function doneOnce<Answer extends object>(
  id: string,
  act: () => Promise<Answer>,
  uncertain: Answer,
): Promise<Answer | undefined> {
  if (underWay.has(id)) return undefined;
  if (answers.has(id)) return (answers.get(id) as Answer | null) ?? uncertain;
  underWay.add(id);
  keep(id, null);
  try {
    const answer = await act();
    keep(id, answer);
    return answer;
  } finally {
    underWay.delete(id);
  }
}
