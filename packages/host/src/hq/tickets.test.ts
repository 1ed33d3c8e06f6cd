import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { grantOf, startCompany } from '../test/testCompany';

test('a sentence becomes a change that waits for the user, and is in the project after "Apply"', async () => {
  const { path, git, commit } = repository();
  commit({ 'notes.md': 'beans\n' });
  const company = startCompany(grantOf(path), (role) =>
    role === 'developer' ? 'echo peas >> notes.md' : undefined,
  );
  expect(await company.file('Plant peas')).toEqual({ success: true });

  const { detail } = await company.reaches('T-1', 'awaiting-approval');
  expect(detail).toMatchObject({
    files: [{ path: 'notes.md', added: 1, removed: 0 }],
    signOff: { verdict: 'approve' },
    inboxItemId: 'inbox-hq#T-1',
  });
  expect(git('status', '--short')).toBe('');

  const decision = { itemId: 'inbox-hq#T-1', decision: 'applied' } as const;
  expect(await company.invoke(IPC.hq.decide, decision)).toEqual({ success: true });
  expect((await company.ticket('T-1')).stage).toBe('done');
  expect(readFileSync(join(path, 'notes.md'), 'utf8')).toBe('beans\npeas\n');
  expect([git('log', '-1', '--format=%s'), git('status', '--short')]).toEqual([
    'T-1 · Plant peas',
    '',
  ]);
  await expect.poll(() => git('branch', '--list', 'hq/*')).toBe('');
  expect(existsSync(join(path, '.git/worktrees'))).toBe(false); // nothing is left in the repository
});
