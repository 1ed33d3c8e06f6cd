/** An event in the user's workspace, as the host reports it. */
export type WorkspaceFeedEvent = {
  readonly id: string;
  /** Milliseconds since the Unix epoch. */
  readonly at: number;
} & (
  | Terminal<'command-started', { command: string }>
  | Terminal<'command-finished', { command?: string; exitCode: number; durationMs: number }>
  | Terminal<'agent-replied', { command: string; preview: string }>
  | Terminal<'agent-finished', { command: string; durationMs: number }>
  | Terminal<'terminal-waiting', { question: string }>
  | Terminal<'terminal-opened', object>
  | Terminal<'terminal-exited', { exitCode: number }>
  | Project<'chat-turn-started', { providerId: string }>
  | Project<
      'chat-turn-settled',
      {
        /** "done", "error" or another word. */
        outcome: string;
        error?: string;
        durationMs: number;
        changedFiles: number;
      }
    >
  | Project<
      'git-op',
      {
        /** Begins with the operation in lower case. */
        label: string;
        success: boolean;
        errorCode?: string;
        durationMs: number;
      }
    >
  | Project<'runner-exit', { exitCode: number }>
  | Readonly<{
      kind: 'assistant-acted';
      projectPath?: string;
      tool: string;
      summary: string;
      success: boolean;
      /** "approved" or another word. */
      consent: string;
      durationMs: number;
    }>
);
type Terminal<Kind, Fields> = Readonly<{ kind: Kind; terminalId: string; cwd?: string } & Fields>;
type Project<Kind, Fields> = Readonly<{ kind: Kind; projectPath: string } & Fields>;

/** The kinds of events that can start an agent. */
export const FEED_EVENTS = [
  { id: 'test-failed', label: 'A test run fails' },
  { id: 'command-failed', label: 'Any terminal command fails' },
  { id: 'git-failed', label: 'A git operation fails' },
  { id: 'runner-crashed', label: "The project's run command exits with an error" },
  { id: 'chat-errored', label: 'A chat turn ends in an error' },
] as const;

export type FeedEventId = (typeof FEED_EVENTS)[number]['id'];

export interface FeedMatch {
  /** The folder where it happened. */
  readonly dir: string;
  readonly reason: string;
}

/** The words by which each kind is recognised. The first match is used. */
const WORDINGS: readonly (readonly [RegExp, FeedEventId])[] = [
  [/test/, 'test-failed'],
  [/git/, 'git-failed'],
  [/server|runner|run command/, 'runner-crashed'],
  [/chat/, 'chat-errored'],
  [/command|exit/, 'command-failed'],
];

/** The kind that a trigger refers to: either its id, or a condition that the user has written. */
export function feedEventId(match: string): FeedEventId | undefined {
  const known = FEED_EVENTS.find(({ id }) => id === match);
  if (known) return known.id;
  const text = match.toLowerCase();
  return WORDINGS.find(([wording]) => wording.test(text))?.[1];
}

const TEST_COMMAND = /\b(tests?|jest|vitest|mocha|pytest|rspec|phpunit|cargo test|go test|npm t)\b/;

/** Where and why an event starts the agents that wait for its kind. Undefined when it does not. */
export function matchFeed(id: string, event: WorkspaceFeedEvent): FeedMatch | undefined {
  switch (id) {
    case 'test-failed':
      return event.kind === 'command-finished' && TEST_COMMAND.test(event.command ?? '')
        ? failedCommand(event)
        : undefined;
    case 'command-failed':
      return event.kind === 'command-finished' ? failedCommand(event) : undefined;
    case 'git-failed': {
      if (event.kind !== 'git-op' || event.success) return undefined;
      const code = event.errorCode ? ` (${event.errorCode})` : '';
      return { dir: event.projectPath, reason: `git ${event.label} failed${code}` };
    }
    case 'runner-crashed': {
      if (event.kind !== 'runner-exit' || event.exitCode === 0) return undefined;
      const reason = `The run command exited with ${event.exitCode}`;
      return { dir: event.projectPath, reason };
    }
    case 'chat-errored': {
      if (event.kind !== 'chat-turn-settled' || event.outcome !== 'error') return undefined;
      const error = event.error ? `: ${event.error.slice(0, 80)}` : '';
      return { dir: event.projectPath, reason: `A chat turn failed${error}` };
    }
    default:
      return undefined;
  }
}

type CommandFinished = Extract<WorkspaceFeedEvent, { kind: 'command-finished' }>;

function failedCommand({ command, exitCode, cwd }: CommandFinished): FeedMatch | undefined {
  if (exitCode === 0 || !cwd) return undefined;
  const shown = command?.slice(0, 80) || 'a command';
  return { dir: cwd, reason: `\`${shown}\` failed (exit ${exitCode})` };
}
