/*
 * Gathers commands, settings panes and open projects into one list, ranks it against the typed
 * text and shows it in a QuickPick. A choice comes back as a row id, whose prefix decides where it
 * goes. Only the query is kept here; the parent decides whether the palette is open.
 */
import type { OpenProjectTab } from '@brenvik/shared-types';
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import { useMemo, useState } from 'react';
import { dispatchAppCommand } from '../commandBus';
import { QuickPick } from '../controls/QuickPick';
import { counted } from '../format';
import { formatShortcut } from '../shortcuts';
import { openSettings } from '../windowEvents';
import {
  commandCandidates,
  openTabCandidates,
  PANE_ID_PREFIX,
  settingsCandidates,
  TAB_ID_PREFIX,
} from './paletteCandidates';
import { rankCandidates } from './rankCandidates';

const PALETTE_GROUP_LIMIT = 8;
/**
 * The order in which the groups are listed, whatever order the candidates were gathered in.
 */
const PALETTE_GROUP_ORDER = [
  'View',
  'Project',
  'Chat',
  'Terminal',
  'Git',
  'Run',
  'Editor',
  'Settings',
  'Open Projects',
];

const FILES_KEYS = formatShortcut(DEFAULT_SHORTCUTS['surface.search']);

interface CommandPaletteProps {
  /** The active project, which is not offered. */
  projectPath: string | undefined;
  tabs: readonly OpenProjectTab[];
  onSelectTab: (path: string) => void;
  onClose: () => void;
}

export function CommandPalette({ projectPath, tabs, onSelectTab, onClose }: CommandPaletteProps) {
  const [query, setQuery] = useState('');
  // A changed menu flag does not rebuild this list by itself; only other tabs or another active
  // project do.
  const candidates = useMemo(
    () => [
      ...commandCandidates(),
      ...settingsCandidates(),
      ...openTabCandidates(tabs, projectPath),
    ],
    [tabs, projectPath],
  );
  // Only a leading "#" is dropped, with the blanks before it: " #push" is ranked as "push", while
  // the field keeps what was typed.
  const rows = useMemo(
    () =>
      // There are no files here, so a "#" out of habit narrows nothing.
      rankCandidates(candidates, query.replace(/^\s*#/, ''), {
        limitPerGroup: PALETTE_GROUP_LIMIT,
        groupOrder: PALETTE_GROUP_ORDER,
      }),
    [candidates, query],
  );

  // Ids without either prefix go out as commands, so no command id may begin with one. Closing is
  // left to QuickPick through onClose.
  function select(id: string) {
    if (id.startsWith(PANE_ID_PREFIX)) openSettings(id.slice(PANE_ID_PREFIX.length));
    else if (id.startsWith(TAB_ID_PREFIX)) onSelectTab(id.slice(TAB_ID_PREFIX.length));
    else dispatchAppCommand(id);
  }

  return (
    <QuickPick
      label="Run a command, go somewhere"
      rows={rows}
      query={query}
      onQueryChange={setQuery}
      emptyLabel="Nothing matches"
      countLabel={`${counted(rows.length, 'result')} · > commands  @ settings  ${FILES_KEYS} files`}
      onSelect={select}
      onClose={onClose}
    />
  );
}
