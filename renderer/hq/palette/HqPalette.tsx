/*
 * Shows the company's actions in a picker that has two states. At first it lists the actions that
 * match the query; after one that asks for a text, the same field takes that text and a single row
 * sends it. choose moves between the two and close ends them, with staysOpen as the link.
 */
import { useMemo, useRef, useState } from 'react';
import { QuickPick } from '../../app/controls/QuickPick';
import { hqActions } from '../store/hqActions';
import { truncateText } from '../store/labels';
import { useHqField } from '../store/useHq';
import { hqPaletteActions, type PalettePrompt, waitingCount } from './hqPaletteActions';
import { paletteMatches } from './paletteMatches';

/** Everything that can be done in the company, for the keyboard. */
export function HqPalette() {
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const office = useHqField((hq) => hq.office);
  const decisions = useHqField((hq) => hq.decisions);
  const pausedAll = useHqField((hq) => hq.pausedAll);
  const multiWindow = useHqField((hq) => hq.multiWindow);
  const [query, setQuery] = useState('');
  // Undefined while the list of actions is shown.
  const [asked, setAsked] = useState<PalettePrompt>();
  /** The picker asks to close after each choice. */
  const staysOpen = useRef(false);

  // Typing only filters; the actions are built again when one of these six fields changes.
  const actions = useMemo(
    () => hqPaletteActions({ company, roster, office, decisions, pausedAll, multiWindow }),
    [company, roster, office, decisions, pausedAll, multiWindow],
  );
  const found = actions.filter((action) => paletteMatches(action, query));
  const text = query.trim();
  const waiting = waitingCount(actions);

  // An empty answer is not sent and keeps the field open. For an action that asks, its run is not
  // called: the prompt takes the place of the list and the query starts empty.
  function choose(id: string) {
    if (asked) {
      staysOpen.current = text === '';
      if (text) asked.send(text);
      return;
    }
    const action = found.find((other) => other.id === id);
    staysOpen.current = action?.asks !== undefined;
    if (!action?.asks) return void action?.run();
    setAsked(action.asks);
    setQuery('');
  }
  function close() {
    // Swallows just the one request that follows the choice, so that the next Escape does close.
    if (staysOpen.current) staysOpen.current = false;
    else hqActions.closePalette();
  }

  const send = text ? `Send — “${truncateText(text, 70)}”` : 'Type it, then Enter';
  return (
    <QuickPick
      label={
        asked?.prompt ?? 'What do you want to do? — people, projects, anything waiting for you'
      }
      rows={asked ? [{ id: 'send', title: send, hint: asked.prompt }] : found}
      query={query}
      onQueryChange={setQuery}
      emptyLabel="Nothing matches."
      countLabel={
        asked
          ? '↵ send · esc cancel'
          : waiting > 0
            ? `${waiting} waiting for you`
            : `${found.length} actions`
      }
      onSelect={choose}
      onClose={close}
    />
  );
}
