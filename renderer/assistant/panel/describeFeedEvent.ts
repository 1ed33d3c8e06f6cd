/*
 * Turns a workspace event into an icon, a line of text and the place where it happened. The
 * event's kind selects the wording and the icon, and a shared helper adds the place, so the cases
 * need not care whether a shell or a project reported it. Nothing is stored: the same event and
 * titles give the same row.
 */
import type { WorkspaceFeedEvent } from '@brenvik/shared-types';
import { basename } from '../../app/format';
import { terminalDisplayName } from './assistantWords';

export interface FeedRow {
  readonly icon: 'ok' | 'fail' | 'info';
  readonly text: string;
  /** The name of a shell or of a project's folder. */
  readonly where: string;
}

/**
 * It stays in seconds however long the time is: 90,000 ms give "90s", and 400 ms give "0s".
 */
const seconds = (ms: number) => `${Math.round(ms / 1000)}s`;

/** One line for an event in the workspace. `titles` holds the names of the shells by their ids. */
export function describeFeedEvent(
  event: WorkspaceFeedEvent,
  titles: ReadonlyMap<string, string>,
): FeedRow {
  // An event with a `terminalId` is placed by its shell, even if it also names a project. Without
  // either, `basename` gets an empty path.
  const row = (icon: FeedRow['icon'], text: string): FeedRow => ({
    icon,
    text,
    where:
      'terminalId' in event
        ? terminalDisplayName(event.terminalId, titles)
        : basename(event.projectPath ?? ''),
  });
  switch (event.kind) {
    case 'command-started':
      return row('info', `${event.command || 'command'} started`);
    case 'command-finished': {
      const { command, exitCode, durationMs } = event;
      const text = `${command || 'command'} — exit ${exitCode} · ${seconds(durationMs)}`;
      return row(exitCode === 0 ? 'ok' : 'fail', text);
    }
    case 'agent-replied':
      return row('info', `${event.command} answered — ${event.preview}`);
    case 'agent-finished':
      // Whole minutes, rounded: 90,000 ms give 2m, and less than 30 seconds give 0m.
      return row(
        'info',
        `${event.command} stopped after ${Math.round(event.durationMs / 60_000)}m`,
      );
    case 'terminal-waiting':
      // Nothing has failed here, but the row shares the icon of failures.
      return row('fail', `waiting for an answer — ${event.question}`);
    case 'terminal-opened':
      return row('info', 'terminal opened');
    case 'terminal-exited':
      // A normal exit is only information, unlike a finished command, where exit code 0 gives
      // "ok".
      return row(event.exitCode === 0 ? 'info' : 'fail', `terminal exited (${event.exitCode})`);
    case 'chat-turn-started':
      return row('info', `chat turn started · ${event.providerId}`);
    case 'chat-turn-settled': {
      const { outcome, durationMs, changedFiles } = event;
      const files = changedFiles > 0 ? ` · ${changedFiles} files` : '';
      // An outcome other than "done" or "error", such as "cancelled", is neither success nor
      // failure.
      const icon = outcome === 'done' ? 'ok' : outcome === 'error' ? 'fail' : 'info';
      return row(icon, `chat turn ${outcome} · ${seconds(durationMs)}${files}`);
    }
    case 'git-op': {
      const { label, success, errorCode } = event;
      const code = errorCode ? ` (${errorCode})` : '';
      return success ? row('ok', `git ${label}`) : row('fail', `git ${label} failed${code}`);
    }
    case 'runner-exit':
      return row(event.exitCode === 0 ? 'info' : 'fail', `dev server exited (${event.exitCode})`);
    case 'assistant-acted': {
      // Any consent other than "approved" is marked, so that the row shows which acts the user did
      // not confirm.
      const unasked = event.consent === 'approved' ? '' : ' · without asking';
      return row(event.success ? 'ok' : 'fail', `${event.summary}${unasked}`);
    }
    default:
      // A newer host may report more.
      return row('info', String((event as { kind: unknown }).kind));
  }
}
