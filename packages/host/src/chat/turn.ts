import type { ChatSnapshotTurn, ChatUsage } from '@brenvik/shared-types';

/** A turn as the host knows it. Pages get what `ChatSnapshotTurn` names. */
export interface Turn extends ChatSnapshotTurn {
  readonly sessionId: string;
  readonly projectPath: string;
  /** The folder in which the agent works. */
  readonly cwd: string;
  /** The state of the files before the turn. */
  readonly checkpoint?: string;
  readonly usage?: ChatUsage;
  readonly promptChars?: number;
  readonly cliSessionId?: string;
}
