import { type ComponentProps, type Ref, useState } from 'react';
import { SidePanel } from './SidePanel';

interface SidePanelsProps extends Omit<ComponentProps<typeof SidePanel>, 'cwd'> {
  /** The folder whose panel is shown. */
  folder: string;
  projectPaths: readonly string[];
  ref: Ref<HTMLDivElement>;
}

/**
 * A side panel for each folder that was worked in and is still open. The panels keep their editors, with what was
 * typed into them, while the user is in another project.
 */
export const SidePanels = ({ folder, projectPaths, ref, ...panel }: SidePanelsProps) =>
  useOpenFolders(folder, projectPaths).map((cwd) => {
    const isShown = cwd === folder;
    return (
      <div key={cwd} ref={isShown ? ref : undefined} hidden={!isShown}>
        <SidePanel
          {...panel}
          cwd={cwd}
          active={isShown && panel.active}
          claims={isShown && panel.claims}
        />
      </div>
    );
  });

function useOpenFolders(current: string, openPaths: readonly string[]): readonly string[] {
  const [folders, setFolders] = useState<readonly string[]>([current]);
  const isOpen = (folder: string) => folder === current || openPaths.includes(folder);
  const next = folders.includes(current)
    ? folders.filter(isOpen)
    : [...folders.filter(isOpen), current];
  if (next.length === folders.length && next.every((folder) => folders.includes(folder)))
    return folders;
  setFolders(next);
  return next;
}
