/*
 * Shows all entries that wait for the user as one listbox and settles them by click or key.
 * waitingEntries builds the entries from the store's data and the hidden ids, and
 * waitingItemActions says what can be done with each. The selection is kept as an id and falls
 * back to the last position when that id is gone, so the user can go on with the next entry.
 * Effects then scroll to the chosen row and give it the focus if the list had it.
 */
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Dot, Lamp } from '../../app/controls/Dot';
import { Caret } from '../../app/controls/Icon';
import { Keys } from '../../app/controls/Keys';
import { isFocusLost } from '../../app/isFocusLost';
import { loadHiddenStopped, saveHiddenStopped } from '../store/waiting';
import { WaitingItemRow } from './WaitingItemRow';
import './WaitingOnYou.css';
import {
  type WaitingEntry,
  type WaitingSource,
  waitingEntries,
  waitingItemActions,
} from './waitingEntries';

interface WaitingOnYouListProps extends WaitingSource {
  /** The number of floating windows. The list makes way for each new one. */
  windows?: number;
}

/** Everything that waits for the user, to be settled one after the other with the keyboard. */
export function WaitingOnYouList({ windows = 0, ...source }: WaitingOnYouListProps) {
  const { company, roster, office, decisions } = source;
  const [isFolded, setFolded] = useState(false);
  // The function itself is passed, so React reads the storage on the first render only.
  const [hidden, setHidden] = useState(loadHiddenStopped);
  const [pickedId, setPickedId] = useState<string>();
  const [replyingId, setReplyingId] = useState<string>();
  const lastIndex = useRef(0);
  const list = useRef<HTMLDivElement>(null);

  // State is set during render here, so React renders again before anything is shown folded
  // wrongly. Storing the new number first ends the loop. From 1 to 2 windows the list folds; from
  // 2 to 1 it stays as it is.
  const [knownWindows, setKnownWindows] = useState(windows);
  if (windows !== knownWindows) {
    setKnownWindows(windows);
    if (windows > knownWindows) setFolded(true);
  }

  const entries = useMemo(
    () => waitingEntries({ company, roster, office, decisions }, hidden),
    [company, roster, office, decisions, hidden],
  );
  // When an entry is settled, the next one moves to its position and is chosen.
  const picked = entries.findIndex(({ id }) => id === pickedId);
  // If the entry at 2 of 5 is settled, its id is not found and position 2 now holds the next one.
  // If the last of 3 is settled, the limit gives 1, the new last entry. An empty list gives -1 and
  // so no selected id.
  const selected = picked >= 0 ? picked : Math.min(lastIndex.current, entries.length - 1);
  const selectedId = entries[selected]?.id;
  useEffect(() => {
    // Written after the render, so that the render in which an entry disappears still reads its
    // old position.
    lastIndex.current = Math.max(selected, 0);
  }, [selected]);

  const hasFocus = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when another entry is chosen
  useEffect(() => {
    const row = list.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    row?.scrollIntoView({ block: 'nearest' });
    // A row that was settled takes the focus with it, and the next one gets it.
    const isOnRow = document.activeElement?.role === 'option';
    // The focus moves only if it was in the list and is now on a row or lost. Someone who is
    // typing in a field keeps it.
    if (hasFocus.current && (isOnRow || isFocusLost())) row?.focus({ preventScroll: true });
  }, [selectedId]);

  // Saves only the ids of tickets that the office still knows, so the stored list does not grow
  // with old ones. The state keeps them all.
  function hide(...ticketIds: string[]) {
    const all = [...hidden, ...ticketIds];
    const known = new Set(office.tickets.map(({ ref }) => ref.id));
    saveHiddenStopped(all.filter((id) => known.has(id)));
    setHidden(new Set(all));
  }
  const actsOf = (entry: WaitingEntry) =>
    waitingItemActions(entry, {
      hide,
      toggleReply: () => setReplyingId(replyingId === entry.id ? undefined : entry.id),
    });
  function pick(id: string) {
    setPickedId(id);
    // A reply belongs to one entry, so choosing another closes it, while choosing the same one
    // again leaves it open.
    if (replyingId !== id) setReplyingId(undefined);
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const { target, key } = event;
    const isRow = target instanceof HTMLElement && target.role === 'option';
    // Combinations are left to others, such as Ctrl+Enter, which sends a reply from its form.
    if (event.altKey || event.metaKey || event.ctrlKey) return;
    // A key that is held down must not press the button to which it has just moved the focus.
    if (key === 'Enter' && event.repeat) event.preventDefault();
    // Keys from a field or button inside a row bubble up to here as well. They must keep their own
    // meaning, or the arrows would leave a text that is being written.
    if (!isRow) return;
    const last = entries.length - 1;
    // Moves stop at the ends: with 5 entries, ArrowDown at 4 stays at 4 and ArrowUp at 0 stays at
    // 0.
    const moves: Record<string, number | undefined> = {
      ArrowDown: Math.min(selected + 1, last),
      ArrowUp: Math.max(selected - 1, 0),
      Home: 0,
      End: last,
    };
    const next = moves[key];
    // Compared with undefined because 0 is a real position.
    if (next !== undefined) {
      event.preventDefault();
      setPickedId(entries[next]?.id);
      setReplyingId(undefined);
    }
    const entry = entries[selected];
    if (key !== 'Enter' || event.repeat || !entry) return;
    // Must come before the focus moves, or the same key press could go on to press the newly
    // focused button or add a line break to the text field.
    event.preventDefault();
    const { yes } = actsOf(entry);
    // A light action runs at once. A weighty one, or an entry without a yes, only gets the focus
    // on its field or primary button, so a second, deliberate step is needed.
    if (yes && !yes.isWeighty) yes.run();
    else target.querySelector<HTMLElement>('textarea, .inbox-buttons .button-primary')?.focus();
  }

  // Stands after all hooks, because React needs them to run in the same order on every render,
  // also when the list is empty.
  if (entries.length === 0) return null;
  // The first of these ids carries the heading with "Hide all", which relies on the stopped
  // entries standing together. With none, no entry matches and no heading is drawn.
  const stopped = entries.filter(({ type }) => type === 'stopped').map(({ id }) => id);
  const enter = entries[selected] && actsOf(entries[selected]).yes;
  return (
    <section className="float waiting-list" aria-label="Waiting on you">
      <button
        type="button"
        className="row"
        aria-expanded={!isFolded}
        onClick={() => setFolded(!isFolded)}
      >
        <Lamp />
        <b className="row-title title">
          {entries.length} {entries.length === 1 ? 'thing is' : 'things are'} waiting on you
        </b>
        <Caret />
      </button>
      {!isFolded && (
        <>
          <div
            ref={list}
            role="listbox"
            aria-label="Waiting on you"
            tabIndex={-1}
            onKeyDown={onKeyDown}
            onFocus={() => {
              hasFocus.current = true;
            }}
            onBlur={({ currentTarget, relatedTarget }) => {
              // Moving between rows, or into a form inside one, keeps this true. Leaving for
              // another part of the page, or for nothing, makes it false.
              hasFocus.current = currentTarget.contains(relatedTarget);
            }}
          >
            {entries.map((entry, index) => (
              <WaitingItemRow
                key={entry.id}
                entry={entry}
                domId={`hq-q-${index}`}
                isSelected={index === selected}
                isReplying={replyingId === entry.id}
                actsOf={actsOf}
                onPick={pick}
                head={
                  entry.id === stopped[0] && (
                    <div className="group" role="presentation">
                      <Dot tone="danger" />
                      Stopped · {stopped.length}
                      <span className="group-end">
                        <Button kind="quiet" small onClick={() => hide(...stopped)}>
                          Hide all
                        </Button>
                      </span>
                    </div>
                  )
                }
              />
            ))}
          </div>
          <p className="waiting-keys label" aria-hidden="true">
            <Keys>Tab</Keys> into the list <Keys>↑</Keys>
            <Keys>↓</Keys> move <Keys>↵</Keys> {enter && !enter.isWeighty ? enter.label : 'choose'}
          </p>
        </>
      )}
    </section>
  );
}
