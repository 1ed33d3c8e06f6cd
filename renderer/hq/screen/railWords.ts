import type { ProjectGrant } from '@brenvik/shared-types';
import { isSpaceRoom } from '@brenvik/shared-types';

/** What the company may do in a project, in one or two words. */
const SCOPE_WORDS = { read: 'read only', propose: 'changes', run: 'changes + runs' } as const;
/** The same for a room without code. */
const ROOM_SCOPE_WORDS = { read: 'read only', propose: 'makes files', run: 'runs tools' } as const;

export const scopeWords = (grant: ProjectGrant): string =>
  (isSpaceRoom(grant) ? ROOM_SCOPE_WORDS : SCOPE_WORDS)[grant.scope];
