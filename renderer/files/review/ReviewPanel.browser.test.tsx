/*
 * Drives the review panel in a real browser against a fake bridge with canned git answers. Each
 * test renders the panel through showReview for a folder of its own, acts as a user would, and
 * then checks the screen, the callbacks or the calls the fake has recorded. Staging is set up to
 * fail and discarding to succeed, which the tests rely on.
 */
import type { FileStatus } from '@brenvik/shared-types';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import type { ReviewFocus } from '../../app/features/feature';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { ReviewPanel } from './ReviewPanel';

/**
 * Takes the two letters of git's short status, the index first and the working tree second: ' M'
 * is changed but not staged, 'MM' is both, '??' is untracked and 'UU' is in conflict.
 */
const file = (letters: string, path: string): FileStatus => ({
  path,
  index: letters.charAt(0),
  working_dir: letters.charAt(1),
});
const statusOf = (files: readonly FileStatus[]) => ({
  success: true,
  status: { current: 'main', tracking: null, ahead: 0, behind: 0, detached: false, files },
});
/**
 * The same diff answers for each file and side, so counting 'beans' on the page counts the open
 * diffs.
 */
const DIFF = '@@ -1 +1 @@\n-corn\n+beans\n';

let folders = 0;
// Stored state from one test must not decide what the next one starts with.
beforeEach(() => sessionStorage.clear());

async function showReview(files: readonly FileStatus[], focus?: ReviewFocus) {
  const cwd = `/garden${++folders}`; // its status is known to nobody yet
  // The bridge has to be in place before the render, because the panel starts to read as soon as
  // it is mounted.
  const host = installFakeBridge({
    'git.status': statusOf(files),
    'git.diff': { success: true, diff: DIFF },
    'git.diffStat': { success: true, stats: {} },
    'git.add': { success: false, error: 'The index is locked.' },
    'git.discardFiles': { success: true },
  });
  const on = { onOpenFile: vi.fn(), onOpenMerge: vi.fn(), onOpenHit: vi.fn(), onOpenUrl: vi.fn() };
  const screen = await render(
    <div style={{ height: 600, width: 420, display: 'flex' }}>
      <ReviewPanel {...{ cwd, focus, ...on }} active visible onExpand={undefined} />
    </div>,
  );
  // Waits for the first read, so a test can act on the rows at once.
  await expect.element(screen.getByRole('list', { name: 'Changed files' })).toBeVisible();
  return { screen, host, cwd, ...on };
}

test('a few changes show themselves, and a conflict leads to the merge editor', async () => {
  const { screen, onOpenMerge } = await showReview([file('MM', 'src/a.ts'), file('UU', 'b.ts')]);
  // Two, because src/a.ts has a staged and an unstaged diff, both open without a click; the
  // conflicted file adds none.
  await expect.poll(() => screen.getByText('beans').elements()).toHaveLength(2);
  await userEvent.click(screen.getByRole('button', { name: /b\.ts/ }));
  expect(onOpenMerge.mock.calls).toEqual([['b.ts']]);
});

test('discarding all names what git has no copy of, and leaves conflicts alone', async () => {
  const { screen, host, cwd } = await showReview([
    ...[file(' M', 'a.ts'), file('??', 'b.ts'), file('UU', 'c.ts')],
  ]);
  await userEvent.click(screen.getByRole('button', { name: 'Discard all changes' }));
  const question = screen.getByRole('alertdialog', { name: 'Discard every change' });
  await expect
    .element(question)
    .toHaveTextContent(
      'Discard every unstaged change to 2 files? 1 of them is untracked and is deleted outright — git has no copy.',
    );
  // The focus starts on the harmless answer, so a stray Enter discards nothing.
  await expect.element(question.getByRole('button', { name: 'Cancel' })).toHaveFocus();
  await userEvent.click(question.getByRole('button', { name: 'Discard 2' }));
  // One call with both paths; c.ts is in conflict and must not be among them.
  expect(host.callsOf('git.discardFiles')).toEqual([[cwd, ['a.ts', 'b.ts']]]);
});

test('what is staged stays when the rest of a file is discarded', async () => {
  const { screen } = await showReview([file('MM', 'a.ts')]);
  // The file has a row on each side, both with this title, so one of them has to be named.
  await userEvent.hover(screen.getByTitle('a.ts').last());
  await userEvent.click(screen.getByRole('button', { name: 'Discard changes to a.ts' }));
  // The exact match is needed because 'Discard all changes' also contains the word.
  await userEvent.click(screen.getByRole('button', { name: 'Discard', exact: true }));
  await expect.element(screen.getByText('Changes 1')).not.toBeInTheDocument();
  await expect.element(screen.getByText('Staged 1')).toBeVisible();
});

test('a refused staging says why', async () => {
  const { screen } = await showReview([file(' M', 'a.ts')]);
  await userEvent.hover(screen.getByTitle('a.ts'));
  await userEvent.click(screen.getByRole('button', { name: 'Stage a.ts' }));
  // The text is the error that the fake gives for git.add, passed on unchanged.
  await expect.element(screen.getByRole('alert')).toHaveTextContent('The index is locked.');
});

// Each of the 3000 files sits in a folder of its own. Seeing the row proves that the list went to
// it, and seeing 'beans' proves that its diff was opened as well.
test('a file that is asked for is opened among thousands', async () => {
  const many = Array.from({ length: 3000 }, (_, place) => file(' M', `src/${place}/a.ts`));
  const { screen } = await showReview(many, { path: 'src/2500/a.ts', at: 1 });
  await expect.element(screen.getByTitle('src/2500/a.ts')).toBeVisible();
  await expect.element(screen.getByText('beans')).toBeVisible();
});
