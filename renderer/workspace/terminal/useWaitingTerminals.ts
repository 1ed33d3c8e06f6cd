import type { TerminalWaiting } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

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

/** The shells that wait for the user, with what they ask. */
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
