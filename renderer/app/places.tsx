import type { OpenProjectTab } from '@brenvik/shared-types';
import type { ComponentType } from 'react';
import { Empty } from './controls/Empty';
import { Loading } from './controls/Loading';
import { loadOnUse } from './loadOnUse';

/** What features put into the screens of others, each in a file of its name. */
const files = import.meta.glob<Record<string, unknown>>([
  '../workspace/{runner,widgets}/{RunProjectButton,DaemonVersionBanner,PresenceChip,UsagePanel}.tsx',
  '../account/{AccountMenu,UpdateChip}.tsx',
  '../hq/{HqRail,HqScreen}.tsx',
  '../{assistant,browser}/{AssistantPanel,BrowserPanel,VoicePuck,WebPreviewPanel}.tsx',
  '../{memory,workspace}/**/{MemoryRail,MemorySurface}.tsx',
  '../{files,git,review}/**/{CommitBox,FileEditor,FileTree,FilesFullscreen,MergeEditor,PullRequestsPanel,ReviewFullscreen,ReviewPanel,SearchPanel}.tsx',
  '../chat/**/SubagentPanel.tsx',
]);

const loaderOf = (name: string) =>
  Object.entries(files).find(([path]) => path.endsWith(`/${name}.tsx`))?.[1];

/** For what shows itself only where it works. */
export const hasPlace = (name: string) => loaderOf(name) !== undefined;

/** Loads the component on first use. Where this version does not have it, its place says so, or stays free. */
export function place<Props extends object>(name: string, missing?: string): ComponentType<Props> {
  const load = loaderOf(name);
  if (!load) return () => missing && <Empty>{missing}</Empty>;
  return loadOnUse(
    async () => (await load())[name] as ComponentType<Props>,
    missing && <Loading>Loading…</Loading>,
  );
}

/** Inside the workspace, or alone while no project is open. */
export const HqScreen = place<{
  visible: boolean;
  projects: readonly OpenProjectTab[];
  onClose?: () => void;
}>('HqScreen', 'The company of agents is not part of this version yet.');
