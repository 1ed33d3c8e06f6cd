/*
 * Gives the pages of the side panel their typed components and picks the one that fits a tab. Each
 * component comes from `place` under a name, and the types written here are the contract for its
 * props. `PanelPage` switches on the kind of the tab, which also tells the compiler whether it has
 * a path, an id or a `callId`. The callbacks come from the owner of the tabs and are handed on,
 * except for web addresses, which `openUrl` checks here.
 */
import type { ReactNode } from 'react';
import { bridge } from '../../app/bridge';
import { pathInside } from '../../app/format';
import { place } from '../../app/places';
import { isWebMode } from '../../app/webMode';
import { LazyTerminalPane } from '../terminal/LazyTerminalPane';
import type { PanelTab } from './panelTabs';

/** Which changed file the review is to show; `at` tells a second wish for the same file from the first. */
export interface ReviewFocus {
  readonly path: string;
  readonly at: number;
}
export interface SearchHit {
  readonly path: string;
  readonly line: number;
  readonly column: number;
  readonly length: number;
}

interface Page {
  cwd: string;
  active: boolean;
}
/**
 * The caller supplies the subject with its verb, so that the number agrees: "Pull requests are"
 * becomes "Pull requests are not part of this version yet."
 */
const notYet = (what: string) => `${what} not part of this version yet.`;

const ReviewPanel = place<
  Page & {
    onOpenFile: (path: string) => void;
    onOpenMerge: (path: string) => void;
    focus: ReviewFocus | undefined;
    onExpand: (() => void) | undefined;
  }
>('ReviewPanel', notYet('The review of changes is'));
const SearchPanel = place<Page & { onOpenHit: (hit: SearchHit) => void }>(
  'SearchPanel',
  notYet('The search in files is'),
);
const PullRequestsPanel = place<Page & { onOpenUrl: (url: string) => void }>(
  'PullRequestsPanel',
  notYet('Pull requests are'),
);
const FileEditor = place<{
  path: string;
  projectPath: string;
  label: string;
  active: boolean;
  onDirtyChange: (isDirty: boolean) => void;
}>('FileEditor', notYet('The file editor is'));
const MergeEditor = place<
  Page & {
    path: string;
    onDirtyChange: (isDirty: boolean) => void;
    onOpenConflict: (path: string) => void;
    onOpenFile: (path: string) => void;
    onClose: () => void;
  }
>('MergeEditor', notYet('The merge editor is'));
const SubagentPanel = place<{ callId: string; worktreePath: string }>(
  'SubagentPanel',
  notYet('The work of delegated agents is'),
);
/**
 * The mode is read once, when the module loads, so the choice holds for the life of the window.
 */
const BrowserPage = place<{ visible: boolean }>(
  isWebMode() ? 'WebPreviewPanel' : 'BrowserPanel',
  notYet('The built-in browser is'),
);

/**
 * Exported, like `CommitBox`, because it is not the page of a tab and `PanelPage` never draws it.
 */
export const FileTree = place<
  Page & {
    onOpenFile: (path: string) => void;
    openPath: string | undefined;
    onPathChanged: (oldPath: string, newPath: string) => void;
    onPathDeleted: (path: string) => void;
    onExpand: (() => void) | undefined;
  }
>('FileTree', notYet('The file tree is'));
export const CommitBox = place<Page & { onPopoverChange: (isOpen: boolean) => void }>('CommitBox');

interface PanelPageProps extends Page {
  tab: PanelTab;
  reviewFocus: ReviewFocus | undefined;
  /** Something of the page lies over the tab: the embedded browser would cover it. */
  isCovered: boolean;
  openFile: (path: string) => void;
  openMerge: (path: string) => void;
  openHit: (hit: SearchHit) => void;
  onClose: () => void;
  onDirtyChange: (isDirty: boolean) => void;
  onExpandReview: (() => void) | undefined;
}

/**
 * There is no default case: a kind without a case here returns undefined, and its tab stays empty.
 */
export function PanelPage({ tab, cwd, active, ...panel }: PanelPageProps): ReactNode {
  const { openFile, openMerge, onDirtyChange } = panel;
  switch (tab.kind) {
    case 'review':
      return (
        <ReviewPanel
          {...{ cwd, active }}
          onOpenFile={openFile}
          onOpenMerge={openMerge}
          focus={panel.reviewFocus}
          onExpand={panel.onExpandReview}
        />
      );
    case 'search':
      return <SearchPanel {...{ cwd, active }} onOpenHit={panel.openHit} />;
    case 'prs':
      return <PullRequestsPanel {...{ cwd, active }} onOpenUrl={openUrl} />;
    case 'terminal':
      // The shell goes on while the person works in another project; closing the tab ends it.
      return <LazyTerminalPane id={tab.id} title={tab.label} cwd={cwd} active={active} keepAlive />;
    case 'subagent':
      return <SubagentPanel callId={tab.callId} worktreePath={cwd} />;
    case 'browser':
      // Being the active tab is not enough: with a menu open over it, `isCovered` is true and the
      // browser is told that it is not visible.
      return <BrowserPage visible={active && !panel.isCovered} />;
    case 'file':
      return (
        <FileEditor
          path={tab.path}
          projectPath={cwd}
          label={pathInside(cwd, tab.path)}
          {...{ active, onDirtyChange }}
        />
      );
    // `onOpenConflict` leads to another merge tab, `onOpenFile` to the opener for plain files.
    case 'merge':
      return (
        <MergeEditor
          path={tab.path}
          {...{ cwd, active, onDirtyChange }}
          onOpenConflict={openMerge}
          onOpenFile={openFile}
          onClose={panel.onClose}
        />
      );
  }
}

function openUrl(address: string): void {
  // `URL.parse` returns null for text that is no address, where the constructor would throw. The
  // protocol is then undefined, so the test below turns it away together with other schemes.
  const url = URL.parse(address);
  // A name or a password in an address can make one site look like another.
  if (url?.protocol !== 'https:' || url.username || url.password) return;
  // Passes on the parsed form instead of the original text, so that what is opened is exactly what
  // was checked.
  bridge.shell?.openExternal?.(url.href).catch(() => undefined);
}
