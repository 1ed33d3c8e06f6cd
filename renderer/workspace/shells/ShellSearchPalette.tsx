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
import type { TerminalSession } from '../terminal/shellList';

interface ShellSearchPaletteProps {
  sessions: readonly TerminalSession[];
  /** The project's folder. */
  cwd: string;
  busyIds: ReadonlySet<string>;
  aliveIds: ReadonlySet<string>;
  onSelect: (id: string) => void;
  onClose: () => void;
}

/** Goes to a shell by its name, or to a file. */
export function ShellSearchPalette(props: ShellSearchPaletteProps) {
  const { sessions, cwd, busyIds, aliveIds, onSelect, onClose } = props;
  const [query, setQuery] = useState('');
  const allFiles = useProjectFiles(cwd);
  const files = useMemo(() => fileCandidates(allFiles, query), [allFiles, query]);
  const shells = filterShells(sessions, query).map(({ id, title, cwd: folder }) => ({
    id,
    title,
    ...(files.length > 0 && { group: 'Shells' }),
    ...(folder && folder !== cwd && { hint: basename(folder) }),
    ...(busyIds.has(id) ? { meta: 'running' } : !aliveIds.has(id) && { meta: 'not running' }),
  }));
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
        isFileCandidate(id) ? dispatchAppCommand('file.open', fileCandidatePath(id)) : onSelect(id)
      }
      onClose={onClose}
    />
  );
}
