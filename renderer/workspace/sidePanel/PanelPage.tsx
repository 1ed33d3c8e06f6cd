import type { ReactNode } from 'react';
import type { PanelPageProps } from '../../app/features/feature';
import { panelPageOf } from '../../app/features/features';
import { pathInside } from '../../app/format';
import { SubagentPanel } from '../../chat/feature';
import { FileEditor, MergeEditor } from '../../files/feature';
import { LazyTerminalPane } from '../terminal/LazyTerminalPane';
import type { PanelTab } from './panelTabs';

interface PanelPageOfTabProps extends PanelPageProps {
  tab: PanelTab;
  /** The user works in the panel. */
  isInUse: boolean;
  onClose: () => void;
  /** Gives the tab of a delegated agent another name. */
  onLabel: (label: string) => void;
  onDirtyChange: (isDirty: boolean) => void;
}

/** The page of a tab: one that a feature brings, or the shell, file or agent that the tab was opened for. */
export function PanelPage({
  tab,
  isInUse,
  onClose,
  onLabel,
  onDirtyChange,
  ...page
}: PanelPageOfTabProps): ReactNode {
  const { cwd, active, onOpenFile, onOpenMerge } = page;
  if ('callId' in tab)
    return <SubagentPanel callId={tab.callId} worktreePath={cwd} onLabel={onLabel} />;
  if ('label' in tab)
    // The shell goes on while the person works in another project; closing the tab ends it.
    return (
      <LazyTerminalPane
        id={tab.id}
        title={tab.label}
        {...{ cwd, active }}
        focused={isInUse}
        keepAlive
      />
    );
  if (!('path' in tab)) {
    const Page = panelPageOf(tab.kind)?.component;
    return Page && <Page {...page} />;
  }
  if (tab.kind === 'merge')
    return (
      <MergeEditor
        path={tab.path}
        {...{ cwd, active, onDirtyChange, onOpenFile, onClose }}
        onOpenConflict={onOpenMerge}
      />
    );
  return (
    <FileEditor
      path={tab.path}
      projectPath={cwd}
      label={pathInside(cwd, tab.path)}
      {...{ active, onDirtyChange }}
    />
  );
}
