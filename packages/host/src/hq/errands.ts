/** Work that is no ticket: a reply to a message, a schedule, a duty. It is due while its record is there. */
export interface Errand {
  /** The same cause gives the same id, so it comes once. */
  readonly id: string;
  readonly agentId: string;
  readonly projectId?: string;
  /** Shown as the reason of the run. */
  readonly why: string;
  /** What the person is asked to do. */
  readonly text: string;
}
