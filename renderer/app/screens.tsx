/*
 * Makes components for the app's large screens that load when first used. Each looks up its loader
 * by path in a list of files made at build time, then takes the export that is named like the
 * file. Where there is no such file or export, a short text stands in for the screen. The loaded
 * component is only cast to the props declared here, so the compiler does not compare the two:
 * change both together.
 */
import type { OpenProjectTab, SavedProject } from '@brenvik/shared-types';
import type { ComponentType } from 'react';
import { Button } from './controls/Button';
import { Empty } from './controls/Empty';
import { Loading } from './controls/Loading';
import { loadOnUse } from './loadOnUse';

/** Those of the screens that are there. */
const files: Readonly<Record<string, () => Promise<unknown>>> = import.meta.glob([
  '../workspace/ProjectWorkspace.tsx',
  '../workspace/launcher/ProjectLauncher.tsx',
  '../settings/SettingsWindow.tsx',
  '../hq/HqScreen.tsx',
  '../assistant/VoicePuck.tsx',
]);

interface MissingProps {
  text: string;
  onClose?: () => void;
  onDismiss?: () => void;
}
const Missing = ({ text, onClose, onDismiss }: MissingProps) => {
  // Without either handler there is no Back button, since nothing could be called.
  const leave = onClose ?? onDismiss;
  return <Empty action={leave && <Button onClick={leave}>Back</Button>}>{text}</Empty>;
};

/** Loads on first use, so that the first picture of the app waits for nothing that it does not show. */
function screen<Props extends object>(path: string, missing: string) {
  // "workspace/launcher/ProjectLauncher.tsx" gives "ProjectLauncher", which must also be the name
  // of the export.
  const name = /([^/]+)\.tsx$/.exec(path)?.[1] ?? '';
  // The keys of the glob are relative to this folder and begin with "../". A path that the glob
  // does not list finds no loader and ends in the placeholder.
  const load = files[`../${path}`];
  return loadOnUse<Props>(
    async () => {
      const module = (await load?.()) as Record<string, ComponentType<Props>> | undefined;
      // The text comes after the spread, so a prop of the same name cannot replace it.
      return module?.[name] ?? ((props) => <Missing {...props} text={missing} />);
    },
    <Loading>Loading…</Loading>,
  );
}

export interface ProjectWorkspaceProps {
  tabs: readonly OpenProjectTab[];
  activePath: string;
  onSelectTab: (path: string) => void;
  onCloseTab: (path: string) => void;
  onReorderTabs: (paths: readonly string[]) => void;
  onOpenLauncher: () => void;
  assistantOpen: boolean;
  onToggleAssistant: () => void;
}
export const ProjectWorkspace = screen<ProjectWorkspaceProps>(
  'workspace/ProjectWorkspace.tsx',
  'The workspace is not part of this version yet.',
);

export interface ProjectLauncherProps {
  onOpenProject: (project: SavedProject) => void;
  onOpenAgents: () => void;
  /** Given while a project is open behind it. */
  onDismiss?: () => void;
  dismissLabel?: string;
}
export const ProjectLauncher = screen<ProjectLauncherProps>(
  'workspace/launcher/ProjectLauncher.tsx',
  'The list of projects is not part of this version yet.',
);

export const SettingsWindow = screen<{ initialPane?: string; onClose: () => void }>(
  'settings/SettingsWindow.tsx',
  'The settings are not part of this version yet.',
);

export const HqScreen = screen<{
  visible: boolean;
  projects: readonly OpenProjectTab[];
  onClose?: () => void;
}>('hq/HqScreen.tsx', 'The company of agents is not part of this version yet.');

export const VoicePuck = screen<object>(
  'assistant/VoicePuck.tsx',
  'The voice assistant is not part of this version yet.',
);
