/*
 * Lists the suggestions for tidying the vault and, below them, the archived notes with a way back.
 * Suggestions, archive and the running flag come from the project memory passed in; the panel
 * itself holds only which action is under way, the errors and whether the archive is unfolded.
 * Apply, dismiss, restore and check all go through act, which files a failure under an id, so that
 * the message appears beside the thing that failed. The panel never edits the lists itself: they
 * change when new memory arrives from the parent.
 */
import type { MaintenanceSuggestion, Result } from '@brenvik/shared-types';
import { use, useState } from 'react';
import { ask } from '../app/ask';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { Group } from '../app/controls/Group';
import { List } from '../app/controls/List';
import { Row } from '../app/controls/Row';
import { RowStop } from '../app/controls/rowStop';
import { Markdown } from '../app/markdown/Markdown';
import { memoryOf, type ProjectMemory } from './projectMemory';
import { SidePanel } from './SidePanel';

/**
 * The label heads the card, and keep is the text on the button that dismisses the suggestion.
 */
const KINDS = {
  merge: { label: 'Merge', keep: 'Dismiss' },
  archive: { label: 'Archive', keep: 'Keep' },
  delete: { label: 'Delete', keep: 'Keep' },
} as const;
/**
 * A suggestion about 6 notes shows 4 rows and then "and 2 more".
 */
const SHOWN_NOTES = 4;

interface CleanupPanelProps {
  projectPath: string;
  memory: ProjectMemory;
  onClose: () => void;
}

/** What could be tidied up. Nothing happens without the user. */
export function CleanupPanel({ projectPath, memory, onClose }: CleanupPanelProps) {
  const { maintenance, archived, notes } = memory;
  const { suggestions, lastModelRun, running } = maintenance;
  // The id of the suggestion or the slug of the note being acted on, or "check". Undefined means
  // that nothing is under way.
  const [actingOn, setActingOn] = useState<string>();
  // Keyed like actingOn, so several failures can stand side by side until each is tried again.
  const [errors, setErrors] = useState<Readonly<Record<string, string | undefined>>>({});
  // Kept even when the archive runs empty; the list also asks for at least one archived note
  // before it shows.
  const [isArchiveOpen, setArchiveOpen] = useState(false);
  const { select } = memoryOf(projectPath);

  /** One action at a time. Its failure stands where it was asked for. */
  async function act(id: string, call: Promise<Result> | undefined, text = 'Failed') {
    // The old message goes first, or a second try would seem to have failed before it was
    // answered. The request itself has already begun, since the caller makes the promise as an
    // argument.
    setErrors((before) => ({ ...before, [id]: undefined }));
    setActingOn(id);
    const answer = await ask(call, text);
    // The updater form matters after the await: errors from this render may be out of date by
    // then. An empty error text gives way to the caller's text.
    if (!answer.success) setErrors((before) => ({ ...before, [id]: answer.error || text }));
    setActingOn(undefined);
  }
  // A slug without a note in the list stands for itself, so the row still has a title.
  const titleOf = (slug: string) => notes.find((note) => note.slug === slug)?.title ?? slug;
  // Gives undefined for an id without a failure, which React renders as nothing.
  const error = (id: string) =>
    errors[id] && (
      <p className="memory-error" role="alert">
        {errors[id]}
      </p>
    );

  // A plain function called by map and not a component, so it must not use hooks: their number
  // would change with the number of suggestions. For the same reason the key sits on the article
  // it returns.
  function suggestion({ id, kind, source, reason, slugs, merged }: MaintenanceSuggestion) {
    // All three texts are built and the kind picks one. An archive suggestion with 6 slugs reads
    // "Archive 6".
    const action = {
      merge: 'Merge',
      archive: `Archive ${slugs.length}`,
      delete: 'Move to trash',
    }[kind];
    // True for an action on any card or note, so the buttons of the other cards are held back too.
    // Only the card whose id matches actingOn says that it is working.
    const isBusy = actingOn !== undefined;
    return (
      <article key={id} className="card memory-suggestion">
        <header>
          <h3>{KINDS[kind].label}</h3>
          <span className="label">{source === 'model' ? 'AI review' : 'Rule'}</span>
        </header>
        <p>{reason}</p>
        {merged && (
          <>
            <p className="soft">→ {merged.title}</p>
            <Markdown className="memory-merged" content={merged.body} root={projectPath} />
          </>
        )}
        {slugs.slice(0, SHOWN_NOTES).map((slug) => (
          <Row key={slug} title={titleOf(slug)} onClick={() => select({ kind: 'note', slug })} />
        ))}
        {slugs.length > SHOWN_NOTES && (
          <p className="faint">and {slugs.length - SHOWN_NOTES} more</p>
        )}
        {error(id)}
        <footer>
          <Button
            kind={kind === 'delete' ? 'danger' : 'primary'}
            unavailable={isBusy && 'Another action is running'}
            busy={actingOn === id && 'Working…'}
            onClick={() => act(id, bridge.memory?.maintenanceApply?.(projectPath, id))}
          >
            {action}
          </Button>
          <Button
            unavailable={isBusy && 'Another action is running'}
            onClick={() => act(id, bridge.memory?.maintenanceDismiss?.(projectPath, id))}
          >
            {KINDS[kind].keep}
          </Button>
        </footer>
      </article>
    );
  }

  // Shown only while no review is running. Without a last run there is no date to format.
  const reviewed = lastModelRun
    ? `AI review ${new Date(lastModelRun).toLocaleDateString()}`
    : 'No AI review yet';
  return (
    <SidePanel
      title="Cleanup"
      note={running ? 'AI review running…' : reviewed}
      closeLabel="Close"
      onClose={onClose}
    >
      <Button
        busy={running && 'Checking…'}
        onClick={() => act('check', bridge.memory?.maintenanceRun?.(projectPath), 'Check failed')}
      >
        Check now
      </Button>
      {error('check')}
      {suggestions.map(suggestion)}
      {suggestions.length === 0 && (
        <p className="soft">{running ? 'Reviewing the vault…' : 'Nothing to clean up.'}</p>
      )}
      {archived.length > 0 && (
        <Group
          title={`Archived (${archived.length})`}
          expanded={isArchiveOpen}
          onToggle={() => setArchiveOpen(!isArchiveOpen)}
        />
      )}
      {isArchiveOpen && archived.length > 0 && (
        <List
          className="memory-notes"
          label="Archived notes"
          items={archived}
          keyOf={({ slug }) => slug}
          row={({ slug, title }) => (
            <Row
              title={title}
              tip={title}
              second={errors[slug] && <span role="alert">{errors[slug]}</span>}
              end={
                <RestoreButton
                  isBusy={actingOn !== undefined}
                  onClick={() => act(slug, bridge.memory?.restore?.(projectPath, slug))}
                />
              }
            />
          )}
        />
      )}
    </SidePanel>
  );
}

interface RestoreButtonProps {
  /**
   * True while any action of the panel runs, not just the restoring of this note.
   */
  isBusy: boolean;
  onClick: () => void;
}

/** The arrow keys of the list lead from one to the next. */
const RestoreButton = ({ isBusy, onClick }: RestoreButtonProps) => (
  <Button
    small
    tabIndex={use(RowStop)}
    unavailable={isBusy && 'Another action is running'}
    onClick={onClick}
  >
    Restore
  </Button>
);
