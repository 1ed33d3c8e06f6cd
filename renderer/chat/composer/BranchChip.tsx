/*
 * Names the branch of a chat and lets the user move the chat to another one. The bridge lists the
 * project's branches, and a choice asks it for the folder of that branch. The answer goes to
 * `moveTo` of the setup, or to `onFault` when it is refused. While a turn runs or a change waits
 * for approval, the chip gives a notice instead of a list.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import type { FinalFocus } from '../../app/controls/Menu';
import { Picker } from '../../app/controls/Picker';
import { basename } from '../../app/format';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { useChatState } from '../runtime/useChatState';
import { branchSwitchNotice, findPendingApproval } from '../thread/chatMessages';
import { ComposerChip } from './ComposerChip';
import type { ChatSetup } from './useChatSetup';

interface BranchChipProps {
  chat: ChatRuntime;
  setup: ChatSetup;
  projectPath: string;
  onFault: (fault: string | undefined) => void;
  finalFocus: FinalFocus;
}

const NONE: readonly string[] = [];

/** The branch on which the chat works. Another one has a folder of its own. */
export function BranchChip({ chat, setup, projectPath, onFault, finalFocus }: BranchChipProps) {
  const { cwd, branch, moveTo } = setup;
  const isLocked = useChatState(
    chat,
    ({ isBusy, messages }) => isBusy || findPendingApproval(messages) !== undefined,
  );
  const [branches, setBranches] = useState(NONE);
  // A failed read keeps the list as it was and shows no error. Remote branches are dropped: of
  // `main`, `week` and `remotes/origin/main` the first two remain. The signal is checked after the
  // wait, so that a late answer for a former project does not replace the list of the current one.
  async function read(signal?: AbortSignal) {
    const answer = await ask(bridge.git?.branches?.(projectPath), '');
    if (!signal?.aborted && answer.success)
      setBranches(answer.branches.all.filter((name) => !name.startsWith('remotes/')));
  }
  const readFirst = useEffectEvent(read);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other branches
  useEffect(() => {
    // The first read cannot wait for the menu to open, because the chip is disabled while the list
    // is empty.
    const visit = new AbortController();
    void readFirst(visit.signal);
    return () => visit.abort();
  }, [projectPath]);

  async function select(name: string) {
    if (name === branch) return;
    // Clears an earlier refusal, which would otherwise still stand there after a successful move.
    onFault(undefined);
    const answer = await ask(
      bridge.git?.chatBranch?.(projectPath, name),
      'Could not switch branch.',
    );
    if (answer.success) moveTo(answer.target);
    else onFault(answer.error);
  }

  const label = branch ?? basename(cwd);
  // A folder other than the project's own counts as an isolated worktree.
  const isSandboxed = cwd !== projectPath;
  const place = isSandboxed ? ` · runs in an isolated worktree · ${cwd}` : ` · ${cwd}`;
  // This return has to stay below the hooks, which React needs in the same order on each render.
  if (isLocked)
    return (
      <ComposerChip
        className="composer-branch"
        icon="branch"
        tip=""
        marked={isSandboxed}
        unavailable={branchSwitchNotice}
      >
        {label}
      </ComposerChip>
    );
  return (
    <Picker
      finalFocus={finalFocus}
      label="Branch"
      options={branches.map((name) => ({ value: name, label: name, group: 'Branch' }))}
      value={branch}
      onChange={(name) => void select(name)}
      onOpen={() => void read()}
      trigger={
        <ComposerChip
          className="composer-branch"
          icon="branch"
          tip={label + place}
          marked={isSandboxed}
          disabled={branches.length === 0}
        >
          {label}
        </ComposerChip>
      }
    />
  );
}
