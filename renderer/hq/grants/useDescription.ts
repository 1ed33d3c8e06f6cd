/*
 * Has the project at the chosen path described, when the caller's button asks or by itself once
 * the user has stayed on that path for a while. An answer may arrive after the user has moved on,
 * so the reading mark and the failure are kept with the path they belong to and shown only while
 * that path is chosen.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { MAX_PURPOSE } from './grantForm';

/** A user who looks through the projects does not start a reading of each. */
const SETTLED_MS = 800;

export interface Description {
  readonly isReading: boolean;
  readonly error?: string;
  readonly describe: () => void;
}

interface Options {
  readonly path: string | undefined;
  /** Describes each newly chosen project by itself. */
  readonly isAutomatic: boolean;
  readonly purpose: string;
  readonly onDescribed: (text: string) => void;
}

/** Suggests what a project is, from its README. What the user has written is never replaced. */
export function useDescription(options: Options): Description {
  const { path, isAutomatic } = options;
  const [reading, setReading] = useState<string>();
  const [failed, setFailed] = useState<{ readonly path: string; readonly error: string }>();
  const latest = useRef(options);
  useEffect(() => {
    latest.current = options;
  });

  async function describe() {
    if (!path) return;
    setReading(path);
    setFailed(undefined);
    const text = 'Could not suggest a description.';
    const answer = await ask(bridge.hq?.describeProject?.(path), text);
    // Another project may have begun its own reading meanwhile, and its mark must stay.
    setReading((now) => (now === path ? undefined : now));
    const { path: current, purpose, onDescribed } = latest.current;
    // A failure is kept under the path that was asked for. A success without text counts as one
    // too.
    if (!answer.success) setFailed({ path, error: answer.error || text });
    else if (!answer.text) setFailed({ path, error: text });
    else if (current === path && !purpose.trim()) onDescribed(answer.text.slice(0, MAX_PURPOSE));
  }
  // Whether the purpose is blank is judged when the wait ends, so typing during it neither
  // restarts the timer nor gets overwritten.
  const describeIfBlank = useEffectEvent(() => {
    if (!latest.current.purpose.trim()) void describe();
  });
  useEffect(() => {
    if (!isAutomatic || !path) return;
    const timer = setTimeout(() => describeIfBlank(), SETTLED_MS);
    return () => clearTimeout(timer);
  }, [path, isAutomatic]);

  return {
    isReading: reading !== undefined && reading === path,
    error: failed?.path === path ? failed?.error : undefined,
    describe: () => void describe(),
  };
}
