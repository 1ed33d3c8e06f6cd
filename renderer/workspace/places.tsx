import type { ComponentType, ReactNode } from 'react';
import { Empty } from '../app/controls/Empty';
import { Loading } from '../app/controls/Loading';
import { loadOnUse } from '../app/loadOnUse';

/** What other features put into the workspace, each in a file of its name. */
const files = import.meta.glob<Record<string, unknown>>([
  './{runner,widgets}/{RunProjectButton,DaemonVersionBanner,PresenceChip,UsagePanel}.tsx',
  '../account/{AccountMenu,UpdateChip}.tsx',
  '../hq/HqRail.tsx',
  '../{assistant,browser}/{AssistantPanel,BrowserPanel,WebPreviewPanel}.tsx',
  '../{memory,workspace}/**/{MemoryRail,MemorySurface}.tsx',
  '../{files,git,review}/**/{CommitBox,FileEditor,FileTree,FilesFullscreen,MergeEditor,PullRequestsPanel,ReviewFullscreen,ReviewPanel,SearchPanel}.tsx',
  '../chat/**/SubagentPanel.tsx',
]);

const loaderOf = (name: string) =>
  Object.entries(files).find(([path]) => path.endsWith(`/${name}.tsx`))?.[1];

/** For what shows itself only where it works. */
export const hasPlace = (name: string) => loaderOf(name) !== undefined;

/** Loads the component on first use. Where this version does not have it, its place says so, or stays free. */
export function place<Props extends object>(
  name: string,
  missing?: string,
  waiting: ReactNode = missing && <Loading>Loading…</Loading>,
): ComponentType<Props> {
  const load = loaderOf(name);
  if (!load) return () => missing && <Empty>{missing}</Empty>;
  return loadOnUse(async () => (await load())[name] as ComponentType<Props>, waiting);
}
