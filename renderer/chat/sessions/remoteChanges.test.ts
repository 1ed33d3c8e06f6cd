/*
 * Checks the three-way join of one chat: the host last held message a, this window added c,
 * another window stored b, and the result must hold all three.
 */
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { joinRemoteChanges } from './remoteChanges';

test('two windows write in one chat at the same time, and no message is lost', () => {
  const chat = (...ids: readonly string[]): ChatSessionRecord => ({
    ...{ id: 'chat', title: 'Beans', providerId: '', modelId: '', worktreePath: '/garden' },
    ...{ permissionMode: 'ask-before-change', createdAt: 1, updatedAt: 1 },
    messages: ids.map((id) => ({ id, role: 'user', content: id, createdAt: id.charCodeAt(0) })),
  });
  const saved = new Map([['chat', chat('a')]]);
  const theirs = chat('a', 'b');
  const loaded = new Map([['chat', theirs]]);
  const joined = joinRemoteChanges([chat('a', 'c')], saved, loaded, {
    ...{ upserted: ['chat'], removed: [] },
  });
  expect(joined.sessions).toEqual([chat('a', 'b', 'c')]);
  // The booked record is the host's, without c, so the next diff still sees the joined chat as
  // unsaved.
  expect(joined.saved.get('chat')).toBe(theirs);
});
