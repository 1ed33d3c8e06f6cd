/*
 * Runs `projectRules` on real links in temporary folders, one pointing beside itself and one out
 * of the project.
 */
import { symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { projectRules } from './knowledge';

test('rules are read through a link within the project, and through none that leads to the user’s keys', async () => {
  const [home, project] = [temporaryFolder(), temporaryFolder()];
  writeFileSync(join(home, 'id_ed25519'), 'PRIVATE KEY');
  writeFileSync(join(project, 'rules.md'), 'Water the beans.');
  symlinkSync('rules.md', join(project, 'AGENTS.md'));
  symlinkSync(join(home, 'id_ed25519'), join(project, 'CLAUDE.md'));
  // This provider is not `openai`, so both names are tried. The link that leads outside adds
  // nothing and does not fail the call.
  expect(await projectRules(project, 'anthropic')).toEqual([
    '<project-rules>\nWater the beans.\n</project-rules>',
  ]);
});
