/*
 * Shows one pick list that searches the chats and the files of a project together. The query
 * filters both, and the matches are joined with the chats first. On selection the row's id alone
 * tells which kind it is: a file is opened by an app command, a chat is shown in the project's
 * panes.
 */
import { useMemo, useState } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { QuickPick } from '../../app/controls/QuickPick';
import { counted, formatAgo } from '../../app/format';
import {
  fileCandidatePath,
  fileCandidates,
  isFileCandidate,
  useProjectFiles,
} from '../../app/projectFiles';
import { chatPanesOf } from './chatPanes';
import { useChatSessions } from './chatSessions';
import { searchSessions } from './searchSessions';

export interface ChatSearchPaletteProps {
  projectPath: string;
  onClose: () => void;
}

/** Goes to a chat by its title or by what was said in it, or to a file. */
export function ChatSearchPalette({ projectPath, onClose }: ChatSearchPaletteProps) {
  const sessions = useChatSessions(projectPath, (state) => state.sessions);
  const [query, setQuery] = useState('');
  const allFiles = useProjectFiles(projectPath);
  const files = useMemo(() => fileCandidates(allFiles, query), [allFiles, query]);
  const found = useMemo(() => searchSessions(sessions, query), [sessions, query]);
  // The group heading is set only when files are listed too, as chats alone need none. The hint is
  // the snippet of the match, when the search gives one.
  const chats = found.map(({ session: { id, title, updatedAt }, snippet }) => ({
    id,
    title,
    meta: formatAgo(updatedAt),
    ...(files.length > 0 && { group: 'Chats' }),
    ...(snippet !== undefined && { hint: snippet }),
  }));
  // Three chats and two files read "3 chats · 2 files". Without files, only the chats are counted.
  const counts = [counted(chats.length, 'chat')];
  if (files.length > 0) counts.push(counted(files.length, 'file'));
  return (
    <QuickPick
      label="Search chats and files"
      rows={[...chats, ...files]}
      query={query}
      onQueryChange={setQuery}
      emptyLabel="No matching chats or files."
      countLabel={counts.join(' · ')}
      onSelect={(id) =>
        isFileCandidate(id)
          ? dispatchAppCommand('file.open', fileCandidatePath(id))
          : chatPanesOf(projectPath).goTo(id)
      }
      onClose={onClose}
    />
  );
}
