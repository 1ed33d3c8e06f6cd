import type { LspServerStatus } from '@brenvik/shared-types';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { showToast } from '../../app/controls/Toasts';
import { createStore, useStore } from '../../app/store';

/** The language servers of all projects, by their key. */
const servers = createStore<ReadonlyMap<string, LspServerStatus>>(new Map(), async () => {
  const take = (status: LspServerStatus) =>
    servers.set(new Map(servers.snapshot()).set(status.key, status));
  bridge.lsp?.onStatus?.(take);
  const known = await bridge.lsp?.status?.list?.().catch(() => []);
  // What was told meanwhile is newer than the answer.
  for (const status of known ?? []) if (!servers.snapshot().has(status.key)) take(status);
});

/** The server of that project which keeps ending, and is only started again when the user says so. */
export const useFailedLanguageServer = (projectPath: string): LspServerStatus | undefined =>
  [...useStore(servers).values()].find(
    (server) => server.projectPath === projectPath && server.state === 'failed',
  );

export async function restartLanguageServer({ key }: LspServerStatus): Promise<void> {
  const answer = await ask(bridge.lsp.status.restart(key), 'Could not start the language server.');
  if (!answer.success) showToast({ tone: 'danger', text: answer.error });
}
