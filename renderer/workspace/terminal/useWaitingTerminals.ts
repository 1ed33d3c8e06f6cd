import type { TerminalWaiting } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { loadTerminalSessions } from './shellList';

type Questions = ReadonlyMap<string, string>;

export function applyWaiting(
  questions: Questions,
  { id, waiting, question = '' }: TerminalWaiting,
) {
  if (waiting ? questions.get(id) === question : !questions.has(id)) return questions;
  const next = new Map(questions);
  if (waiting) next.set(id, question);
  else next.delete(id);
  return next;
}

/** The shells that wait for the user, with their questions. */
export function useWaitingTerminals(): Questions {
  const [questions, setQuestions] = useState<Questions>(new Map());
  useEffect(
    () =>
      bridge.terminal?.onWaiting?.((report) =>
        setQuestions((shown) => applyWaiting(shown, report)),
      ),
    [],
  );
  return questions;
}

/** The questions of the project in front, and which other projects have shells that ask. */
export function divideQuestions(
  questions: Questions,
  ownIds: readonly string[],
  otherPaths: readonly string[],
): { here: Questions; elsewhere: readonly string[] } {
  const here = new Map(questions);
  const elsewhere = otherPaths.filter((path) => {
    const asking = loadTerminalSessions(path).sessions.filter(({ id }) => questions.has(id));
    // The shells of a project inside another one belong to both.
    for (const { id } of asking) if (!ownIds.includes(id)) here.delete(id);
    return asking.length > 0;
  });
  return { here, elsewhere };
}
