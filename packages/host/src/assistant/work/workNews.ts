import type { ChatStage, TrackedWork, WorkState, WorkspaceFeedEvent } from '@brenvik/shared-types';

/** What an event means for a piece of work. */
export interface WorkNews {
  readonly state: WorkState;
  /** In our own words. */
  readonly told: string;
  /** What a program, an agent or a page has said about it. */
  readonly quote?: string;
  /** The work has ended well, so its checks can run. */
  readonly isDone?: true;
}

/** How a shell says that it knows no such command. */
const NOT_FOUND = 127;

const seconds = (durationMs: number) => `${Math.round(durationMs / 1000)} s`;

/** What happens in the terminal of a command or an agent. Undefined when it changes nothing. */
export function terminalNews(event: WorkspaceFeedEvent): WorkNews | undefined {
  switch (event.kind) {
    case 'command-finished': {
      const { exitCode, durationMs } = event;
      if (exitCode !== 0) {
        const isMissing = exitCode === NOT_FOUND;
        const told = isMissing
          ? 'The program is not installed.'
          : `It failed with exit code ${exitCode}.`;
        return { state: 'blocked', told };
      }
      // The exit code of a command is a check by itself. What an agent says of its work is none.
      return { state: 'completed', told: `It took ${seconds(durationMs)}.`, isDone: true };
    }
    case 'agent-replied':
      return {
        ...{ state: 'needs_review', told: 'The agent has answered.', isDone: true },
        quote: event.preview,
      };
    case 'agent-finished': {
      const told = `The agent ended after ${seconds(event.durationMs)}.`;
      return { state: 'needs_review', told, isDone: true };
    }
    case 'terminal-waiting':
      return { state: 'waiting_for_user', told: 'It waits for an answer.', quote: event.question };
    case 'terminal-exited':
      return { state: 'blocked', told: 'Its terminal was closed.' };
    default:
      return undefined;
  }
}

interface EndedTurn {
  readonly stage: ChatStage;
  readonly error?: string;
  readonly content: string;
}
const LAST_WORDS = 400;

export function chatNews({ stage, error, content }: EndedTurn): WorkNews {
  if (stage === 'cancelled') return { state: 'blocked', told: 'The chat was stopped.' };
  if (stage === 'error') {
    return { state: 'blocked', told: 'The chat ended in an error.', quote: error };
  }
  const quote = content.trim().slice(-LAST_WORDS);
  return { state: 'needs_review', told: 'The chat has answered.', quote, isDone: true };
}

/** All checks must pass. Otherwise the user decides. */
export function checkedNews({ results }: NonNullable<TrackedWork['verification']>): WorkNews {
  const failed = results.filter(({ passed }) => !passed);
  if (failed.length > 0) {
    const names = failed.map(({ title }) => title).join(', ');
    const count =
      results.length === 1
        ? 'Its check has failed'
        : `${failed.length} of ${results.length} checks have failed`;
    return { state: 'needs_review', told: `${count}: ${names}.` };
  }
  const count = results.length === 1 ? 'Its check has' : `All ${results.length} checks have`;
  return { state: 'completed', told: `${count} passed.` };
}
