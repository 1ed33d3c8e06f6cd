import type { GitResult } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../app/ask';
import { bridge } from '../app/bridge';
import type { CommandHandlers } from '../app/commandBus';
import { showToast } from '../app/controls/Toasts';

/** Reports a failure. A success is visible in the list of changes. */
async function run(call: Promise<GitResult> | undefined, text: string): Promise<void> {
  const answer = await ask(call, text);
  if (!answer.success) showToast({ tone: 'danger', text: answer.error || text });
}

/** The git commands of the menu. They use the remote and the branch that the folder tracks. */
export const gitCommands = (folder: string): CommandHandlers => ({
  'git.stageAll': () => run(bridge.git?.stageAll?.(folder), 'Could not stage the changes.'),
  'git.unstageAll': () => run(bridge.git?.unstageAll?.(folder), 'Could not unstage the changes.'),
  'git.pull': () => run(bridge.git?.pull?.(folder), 'Could not pull.'),
  'git.push': () => run(bridge.git?.push?.(folder), 'Could not push.'),
  'git.fetch': () => run(bridge.git?.fetch?.(folder), 'Could not fetch.'),
  'git.refresh': () => run(bridge.git?.status?.(folder), 'Could not read the changes.'),
});

export function useIsRepo(folder: string): boolean {
  const [repo, setRepo] = useState<string>();
  useEffect(() => {
    const visit = new AbortController();
    void bridge.git
      ?.isRepo?.(folder)
      .then((answer) => {
        if (!visit.signal.aborted) setRepo(answer ? folder : undefined);
      })
      .catch(() => undefined); // no answer, no commands
    return () => visit.abort();
  }, [folder]);
  return repo === folder;
}
