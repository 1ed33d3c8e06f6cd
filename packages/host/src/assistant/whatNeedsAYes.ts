/*
 * Two tables sort what the assistant can do into what merely shows or looks and what needs a
 * question first. The command table lists the exceptions, so a command that is left out falls on
 * the asking side. The git table works the other way round: its Record type demands an entry for
 * each AssistantGitOperation, so a new operation does not compile until somebody has decided
 * between 'looks' and a question. Both are read-only for the type checker, not frozen at run time.
 */
import type { AssistantGitOperation, CommandId } from '@brenvik/shared-types';

/**
 * The app's commands that only show something, or open an empty shell or chat. All others wait for the user's yes, also
 * those of later versions: they close, save, run, install, listen or change something.
 */
export const SHOWING_COMMANDS: ReadonlySet<CommandId> = new Set<CommandId>([
  'project.open',
  'project.launcher',
  'project.commandPalette',
  'project.nextTab',
  'project.prevTab',
  'project.switch1',
  'project.switch2',
  'project.switch3',
  'project.switch4',
  'project.switch5',
  'project.switch6',
  'project.switch7',
  'project.switch8',
  'project.switch9',
  'app.settings',
  'view.chat',
  'view.terminal',
  'view.agents',
  'view.memory',
  'view.assistant',
  'surface.search',
  'sidebar.toggle',
  'panel.toggle',
  'panel.review',
  'panel.search',
  'panel.files',
  'panel.terminal',
  'editor.fullscreen',
  'terminal.new',
  'terminal.splitRight',
  'terminal.splitDown',
  'terminal.zoomPane',
  'terminal.search',
  'terminal.navigateLeft',
  'terminal.navigateRight',
  'terminal.navigateUp',
  'terminal.navigateDown',
  'chat.new',
  'update.check',
  'git.fetch',
  'git.refresh',
]);

/**
 * What an operation that changes something brings along, in place of the plain 'looks'. For reset,
 * the question is "Reset this branch", it follows the details ref and mode, and it carries a
 * warning. Pull has a question and nothing else.
 */
interface GitChange {
  /** What the user is asked: "Push" */
  readonly ask: string;
  /** The details that the operation follows. */
  readonly uses?: readonly string[];
  /**
   * Stands where work or a tag can be lost, commits are replaced or others will see the result. So
   * stash_drop has one, while stash_pop does not.
   */
  readonly warning?: string;
}
/** Operations that only look, and the question for each of the others. */
export const GIT_OPERATIONS: Readonly<Record<AssistantGitOperation, 'looks' | GitChange>> = {
  list_branches: 'looks',
  fetch: 'looks',
  switch_branch: { ask: 'Switch the branch', uses: ['branch'] },
  create_branch: { ask: 'Create a branch and switch to it', uses: ['branch'] },
  pull: { ask: 'Pull' },
  stash: { ask: 'Stash the working tree' },
  stash_pop: { ask: 'Pop the last stash' },
  stash_drop: { ask: 'Drop the last stash', warning: 'What it holds is lost.' },
  stage_all: { ask: 'Stage everything' },
  unstage_all: { ask: 'Unstage everything' },
  stage: { ask: 'Stage files', uses: ['files'] },
  unstage: { ask: 'Unstage files', uses: ['files'] },
  discard: {
    ask: 'Discard the changes in files',
    uses: ['files'],
    warning: 'These changes are lost.',
  },
  commit: { ask: 'Commit', uses: ['message'] },
  amend: {
    ask: 'Amend the last commit',
    uses: ['message'],
    warning: 'The last commit is replaced.',
  },
  undo_last_commit: { ask: 'Undo the last commit' },
  push: { ask: 'Push', warning: 'Others will see these commits.' },
  set_upstream: { ask: 'Set the upstream of this branch' },
  delete_branch: {
    ask: 'Delete a branch',
    uses: ['branch'],
    warning: 'Commits that are only on it are lost.',
  },
  rename_branch: { ask: 'Rename this branch', uses: ['branch'] },
  merge: { ask: 'Merge a branch into this one', uses: ['branch'] },
  rebase: { ask: 'Rebase this branch', uses: ['branch'], warning: 'Its commits are replaced.' },
  cherry_pick: { ask: 'Cherry-pick a commit', uses: ['ref'] },
  revert: { ask: 'Revert a commit', uses: ['ref'] },
  reset: {
    ask: 'Reset this branch',
    uses: ['ref', 'mode'],
    warning: 'A hard reset throws away what is not committed.',
  },
  create_tag: { ask: 'Create a tag', uses: ['tag', 'message', 'ref'] },
  delete_tag: { ask: 'Delete a tag', uses: ['tag'], warning: 'The tag is lost.' },
};
