/*
 * Filters the project's shells and files by one query and shows both in a single list, shells
 * first. On selection the row's id alone decides what happens: a file is opened through the
 * command bus, a shell through `goTo`.
 */
import { useMemo, useState } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { QuickPick } from '../../app/controls/QuickPick';
import { basename, counted } from '../../app/format';
import {
  fileCandidatePath,
  fileCandidates,
  isFileCandidate,
  useProjectFiles,
} from '../../app/projectFiles';
import { filterShells } from '../terminal/pickerSearch';
import { useProjectShells } from './shellsContext';

interface ShellSearchPaletteProps {
  projectPath: string;
  onClose: () => void;
}

/** Goes to a shell by its name, or to a file. */
export function ShellSearchPalette({ projectPath, onClose }: ShellSearchPaletteProps) {
  const { shells: listed, goTo } = useProjectShells();
  const { sessions, busyIds, aliveIds } = listed;
  const [query, setQuery] = useState('');
  const allFiles = useProjectFiles(projectPath);
  const files = useMemo(() => fileCandidates(allFiles, query), [allFiles, query]);
  // The group heading appears only when files are listed too. The folder is left out when it is
  // the project's own, and a busy shell reads "running" even if its id is not in `aliveIds`.
  const shells = filterShells(sessions, query).map(({ id, title, cwd: folder }) => ({
    id,
    title,
    ...(files.length > 0 && { group: 'Shells' }),
    ...(folder && folder !== projectPath && { hint: basename(folder) }),
    ...(busyIds.has(id) ? { meta: 'running' } : !aliveIds.has(id) && { meta: 'not running' }),
  }));
  // Shells are counted even when there are none, files only when some match.
  const found = [counted(shells.length, 'shell')];
  if (files.length > 0) found.push(counted(files.length, 'file'));
  return (
    <QuickPick
      label="Find a shell or a file"
      rows={[...shells, ...files]}
      query={query}
      onQueryChange={setQuery}
      emptyLabel="No matching shells or files."
      countLabel={found.join(' · ')}
      onSelect={(id) =>
        isFileCandidate(id) ? dispatchAppCommand('file.open', fileCandidatePath(id)) : goTo(id)
      }
      onClose={onClose}
    />
  );
}
