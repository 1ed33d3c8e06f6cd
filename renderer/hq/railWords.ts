import type { IconName } from '../app/controls/Icon';

/** What the company may do in a project, by the scope that was granted. */
export const PERMISSION_SHORT_LABELS = {
  read: 'read only',
  propose: 'changes',
  run: 'changes + runs',
} as const;
/** The same for a room without code. */
export const SPACE_PERMISSION_SHORT_LABELS = {
  read: 'read only',
  propose: 'makes files',
  run: 'runs tools',
} as const;

export const RAIL_ICONS = {
  inbox: 'inbox',
  channel: 'hash',
  lounge: 'cup',
  room: 'folder',
  space: 'building',
  add: 'plus',
  hire: 'hire',
  remove: 'close',
} as const satisfies Record<string, IconName>;

/** The working trees of these tickets are no longer offered. */
export const FINISHED_TICKET_STAGES: readonly string[] = ['done', 'declined', 'stopped'];
export const stageWords = (stage: string) => stage.replaceAll('-', ' ');

export const HQ_ERROR_DISMISS_MS = 12_000;
