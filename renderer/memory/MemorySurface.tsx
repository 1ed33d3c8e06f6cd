/*
 * Puts together the memory screen: toolbar, graph, one side panel and the activity feed. All of
 * them read the same project memory, and whatever is chosen in the graph, the feed or a panel goes
 * through select and comes back as the selection that decides which panel is open. Cleanup has a
 * flag of its own and shows only while nothing is selected. The search and the agent chips don't
 * filter the notes; they choose which ones the graph puts in the spotlight.
 */
import { useEffect, useMemo, useState } from 'react';
import { bridge } from '../app/bridge';
import { ArmedButton } from '../app/controls/ArmedButton';
import { Button } from '../app/controls/Button';
import { Chip } from '../app/controls/Chip';
import { Dot } from '../app/controls/Dot';
import { SearchField } from '../app/controls/SearchField';
import type { SurfaceProps } from '../app/features/feature';
import { basename, counted } from '../app/format';
import { readStorage, writeStorage } from '../app/storage';
import { ActivityFeed } from './ActivityFeed';
import { CleanupPanel } from './CleanupPanel';
import { MemoryGraph } from './MemoryGraph';
import { NoteInspector } from './NoteInspector';
import { agentLook } from './noteKinds';
import { agentsOf, memoryOf, type ProjectMemory, useProjectMemory } from './projectMemory';
import { KindPanel, ProjectPanel } from './SummaryPanels';
import './Memory.css';

/**
 * Holds "always" or "hover" once the user has chosen. Anything else leaves the choice to the size
 * of the graph.
 */
const LABELS_KEY = 'brenvik-memory-label-mode';
/** With more notes than this, their names would cover each other. */
const MOST_NAMED = 70;
const SEARCH_DELAY_MS = 250;

/** What agents have learnt about the project: a graph of notes, with one of them beside it. */
export function MemorySurface({ projectPath }: SurfaceProps) {
  const memory = useProjectMemory(projectPath);
  const { notes, graph, activity, isLoaded, learning, selection } = memory;
  const { select, learn } = memoryOf(projectPath);
  // Memoised so that the sets in knownBy keep their identity between renders; the graph redraws
  // when it is given another spotlight.
  const { agents, knownBy } = useMemo(() => agentsOf({ graph, activity }), [graph, activity]);
  const [chosenAgent, setAgent] = useState<string>();
  // The choice counts only while that agent is still among the agents. Otherwise this is
  // undefined, and the screen is back at "All".
  const agent = agents.find((id) => id === chosenAgent);
  const [query, setQuery] = useState('');
  // Hits win over the chosen agent in the spotlight. A search that finds nothing gives an empty
  // set, which still wins, since only undefined falls through to the agent.
  const hits = useHits(projectPath, query);
  const [isCleanupOpen, setCleanupOpen] = useState(false);
  // The function form reads the storage on the first render only.
  const [labels, setLabels] = useState(() => readStorage(LABELS_KEY));

  const isFree = labels !== 'always' && labels !== 'hover';
  // Without a choice, 70 nodes show their names and 71 show them on hover.
  const showsAllNames = isFree ? graph.nodes.length <= MOST_NAMED : labels === 'always';
  // Undefined means no spotlight at all, while an agent without known notes gets an empty set.
  const known = agent === undefined ? undefined : (knownBy.get(agent) ?? new Set<string>());
  const name = basename(projectPath) || 'Project';
  // The early returns have to stay below all the hooks, whose order must be the same in every
  // render. Before the first load nothing is shown, so the empty screen doesn't flash up.
  if (!isLoaded) return null;
  if (notes.length === 0 && graph.nodes.length === 0)
    return <EmptyMemory {...{ learning }} onLearn={() => void learn()} />;

  function toggleLabels() {
    // Turns round what is on screen now, not what is stored. The first click therefore always has
    // a visible effect, and from then on the size of the graph no longer decides.
    const next = showsAllNames ? 'hover' : 'always';
    writeStorage(LABELS_KEY, next);
    setLabels(next);
  }
  const close = () => select(undefined);
  return (
    <section className="memory" aria-label="Memory">
      <header className="memory-tools">
        {/* biome-ignore lint/a11y/useSemanticElements: a group of fields is something else */}
        <div role="group" aria-label="Agent spotlight">
          <Chip pressed={agent === undefined} onClick={() => setAgent(undefined)}>
            All
          </Chip>
          {agents.map((id) => (
            <Chip
              key={id}
              pressed={agent === id}
              onClick={() => setAgent(agent === id ? undefined : id)}
            >
              <Dot color={agentLook(id).color} />
              {agentLook(id).label}
            </Chip>
          ))}
        </div>
        <SearchField
          label="Search memory"
          placeholder="Search memory…"
          value={query}
          onChange={setQuery}
        />
        <Chip
          pressed={showsAllNames}
          title={
            showsAllNames
              ? 'Note names always shown — click to show them on hover only'
              : 'Note names shown on hover only — click to keep them on'
          }
          onClick={toggleLabels}
        >
          {showsAllNames ? 'Labels: always' : 'Labels: on hover'}
        </Chip>
        <Button
          small
          busy={learning.isRunning && 'Learning…'}
          title="An agent explores the project and seeds the vault"
          onClick={() => void learn()}
        >
          Learn project
        </Button>
        {learning.isRunning && <span className="faint cut">{learning.step}</span>}
        <Button
          small
          aria-pressed={isCleanupOpen}
          title="Merge duplicates, archive unused notes, review what does not belong"
          onClick={() => {
            // An open note would hide the cleanup panel, so the selection goes first.
            close();
            setCleanupOpen(!isCleanupOpen);
          }}
        >
          {cleanupText(memory)}
        </Button>
        <ArmedButton
          small
          kind="quiet"
          title="Delete every note, the index, and the access log for this project"
          question="Sure? Wipe all"
          onConfirm={() => memoryOf(projectPath).reset()}
        >
          Reset
        </ArmedButton>
        {learning.error && (
          <span className="memory-error" role="alert">
            {learning.error}
          </span>
        )}
        <span className="memory-count faint">
          {agent === undefined
            ? counted(notes.length, 'note')
            : `${agentLook(agent).label} — ${known?.size ?? 0}/${notes.length} notes`}
        </span>
      </header>
      <div className="memory-main">
        <MemoryGraph
          {...{ graph, selection, showsAllNames }}
          projectName={name}
          spotlight={hits ?? known}
          onSelect={select}
        />
        {selection?.kind === 'note' && (
          <NoteInspector
            key={`${projectPath} ${selection.slug}`}
            {...{ projectPath, memory }}
            slug={selection.slug}
            onClose={close}
          />
        )}
        {selection?.kind === 'group' && (
          <KindPanel type={selection.type} memory={memory} onSelect={select} onClose={close} />
        )}
        {selection?.kind === 'project' && (
          <ProjectPanel memory={memory} name={name} onClose={close} />
        )}
        {!selection && isCleanupOpen && (
          <CleanupPanel {...{ projectPath, memory }} onClose={() => setCleanupOpen(false)} />
        )}
      </div>
      <ActivityFeed entries={activity} onSelect={(slug) => select({ kind: 'note', slug })} />
    </section>
  );
}

function cleanupText({ maintenance: { running, suggestions } }: ProjectMemory): string {
  // A running review takes the place of the count, which may be about to change.
  if (running) return 'Cleanup…';
  return suggestions.length > 0 ? `Cleanup (${suggestions.length})` : 'Cleanup';
}

/** The notes that match the text, a moment after the last key. Undefined without a text. */
function useHits(projectPath: string, query: string): ReadonlySet<string> | undefined {
  const [hits, setHits] = useState<ReadonlySet<string>>();
  // Spaces alone count as no text. The query itself is sent as it was typed.
  const isEmpty = !query.trim();
  useEffect(() => {
    // Clears at once, without the delay, so the spotlight goes as soon as the field is empty.
    if (isEmpty) return setHits(undefined);
    // Serves as a flag for this run of the effect. The signal is not handed to the search, which
    // runs to its end with its answer dropped.
    const visit = new AbortController();
    const show = (slugs: ReadonlySet<string> | undefined) => {
      // Answers may arrive out of order. A slow one for "wat" must not replace the hits for
      // "water".
      if (!visit.signal.aborted) setHits(slugs);
    };
    // Keys at 0, 100 and 200 ms lead to a single search at 450 ms, as each key clears the timer
    // before it. The earlier hits stay in the spotlight until the new ones arrive.
    const timer = setTimeout(() => {
      // The wrapping lets a bridge without search take the same path: its undefined, like a failed
      // search, ends as no hits.
      Promise.resolve(bridge.memory?.search?.(projectPath, query, { limit: 20 })).then(
        (found) => show(found && new Set(found.map(({ slug }) => slug))),
        () => show(undefined),
      );
    }, SEARCH_DELAY_MS);
    // Both are needed: the timer stops a search that has not begun, the flag silences one that
    // has.
    return () => {
      clearTimeout(timer);
      visit.abort();
    };
  }, [projectPath, query, isEmpty]);
  return hits;
}

interface EmptyMemoryProps {
  learning: ProjectMemory['learning'];
  /**
   * Called for the same learning run as the button in the toolbar, which is not on screen while
   * the memory is empty.
   */
  onLearn: () => void;
}

const EmptyMemory = ({ learning: { isRunning, step, error }, onLearn }: EmptyMemoryProps) => (
  <section className="memory-empty" aria-label="Memory">
    <h2 className="title">Memory is empty</h2>
    <p className="soft">
      As agents work in this project, what they learn — decisions, gotchas, conventions — collects
      here as a living graph every later session starts from.
    </p>
    <Button kind="primary" busy={isRunning && 'Learning the project…'} onClick={onLearn}>
      Learn this project now
    </Button>
    {isRunning && (
      <p className="faint" role="status">
        {step ?? 'Notes appear in the graph as the agent saves them.'}
      </p>
    )}
    {error && (
      <p className="memory-error" role="alert">
        {error}
      </p>
    )}
  </section>
);
