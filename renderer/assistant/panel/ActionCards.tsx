/*
 * Shows the cards for actions that wait for an answer and for finished ones that can still be
 * undone. ActionCards takes both lists from the chat's store, drops offers whose time is over, and
 * hands answers back to the chat. useSettled watches the ids of all cards shown and holds back
 * clicks for a moment after they change; each card checks that flag itself. The container also
 * notes whether it has the focus, so that the owner hears when a card takes it away.
 */
import {
  ASSISTANT_UNDO_WINDOW_MS,
  type AssistantAction,
  type AssistantUndoable,
  describeAssistantAction,
  type VerificationCheck,
} from '@brenvik/shared-types';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Lamp } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { basename } from '../../app/format';
import { isFocusLost } from '../../app/isFocusLost';
import { useStorePart } from '../../app/store';
import type { AssistantChat } from './assistantChat';
import { useRedraw } from './useRedraw';
import { VisibleText } from './VisibleText';

/**
 * Offers run out by the clock, without a change in the store, so the list must be drawn again to
 * drop them.
 */
const UNDO_REDRAW_MS = 15_000;
/** A second click that was meant for a card that has just gone. */
const SETTLED_MS = 400;

interface ActionCardsProps {
  chat: AssistantChat;
  /** A card with the focus has gone. */
  onFocusLost: () => void;
}

/** What the assistant wants to do, and what it did and can still be undone. */
export function ActionCards({ chat, onFocusLost }: ActionCardsProps) {
  const proposals = useStorePart(chat.copy, (now) => now.pendingActions);
  const undoable = useStorePart(chat.copy, (now) => now.undoable);
  useRedraw(UNDO_REDRAW_MS, undoable.length > 0);
  const undoableSince = Date.now() - ASSISTANT_UNDO_WINDOW_MS;
  // A setting can be undone without a terminal. Any other kind needs a terminal id to be offered.
  const offers = undoable.filter(
    ({ kind, terminalId, at }) => (kind === 'setting' || terminalId) && at > undoableSince,
  );
  // The joined ids change when a card comes, goes or moves to another place, but not when only the
  // contents of a card change.
  const isSettled = useSettled([...proposals, ...offers].map(({ id }) => id).join('\n'));

  const hasFocus = useRef(false);
  // Without a dependency list this runs after every render, also the one that removed a card. The
  // flag is cleared first, so one loss is reported once.
  useLayoutEffect(() => {
    if (!hasFocus.current || !isFocusLost()) return;
    hasFocus.current = false;
    onFocusLost();
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notes where the focus is
    <div
      className="assistant-cards"
      // A press that was meant for another card must not leave the focus on this one, where Enter would answer it.
      onMouseDown={(event) => !isSettled && event.preventDefault()}
      onFocus={() => {
        hasFocus.current = true;
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        // Moving from one button to another inside the cards is not a loss. When the focus goes
        // nowhere, relatedTarget is null and the flag becomes false.
        hasFocus.current = currentTarget.contains(relatedTarget);
      }}
    >
      {proposals.map((action) => (
        <Proposal
          key={action.id}
          {...{ action, isSettled }}
          onAnswer={(approve) => chat.resolveAction(action.id, approve)}
        />
      ))}
      {offers.map((offer) => (
        <UndoCard
          key={offer.id}
          {...{ offer, isSettled }}
          onUndo={() => void chat.undo(offer.id)}
          onKeep={() => chat.dismissUndo(offer.id)}
        />
      ))}
    </div>
  );
}

/** False for a moment after the cards have changed, because they move under the pointer. */
function useSettled(cards: string): boolean {
  // Holds the last list that stood unchanged for 400 ms. From 'a' to 'a' and 'b' the comparison
  // below is false in that very render, not only after an effect, and a further change starts the
  // wait again.
  const [settled, setSettled] = useState<string>();
  useEffect(() => {
    const timer = setTimeout(() => setSettled(cards), SETTLED_MS);
    return () => clearTimeout(timer);
  }, [cards]);
  return settled === cards;
}

interface ProposalProps {
  action: AssistantAction;
  isSettled: boolean;
  onAnswer: (approve: boolean) => Promise<void>;
}

function Proposal({ action, isSettled, onAnswer }: ProposalProps) {
  const { task, cwd, warning, checks = [] } = action;
  const { ask, button } = describeAssistantAction(action);
  // The folder is added only where the question does not end with it.
  const folder = cwd && basename(cwd);
  // "Push in garden" names it already.
  const question = folder && !ask.endsWith(` ${folder}`) ? `${ask} · ${folder}` : ask;
  const [isAnswered, setAnswered] = useState(false);
  async function answer(approve: boolean) {
    // The buttons are only marked as disabled with aria-disabled, so they keep the focus and still
    // receive clicks. This check is what stops an early or second answer.
    if (!isSettled || isAnswered) return;
    setAnswered(true);
    await onAnswer(approve);
    // A card that is still there after the answer can be answered again.
    setAnswered(false);
  }
  const isWaiting = !isSettled || isAnswered;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <section className="card card-you" role="group" aria-label="Proposed action">
      <header>
        <Lamp />
        <h3>
          <VisibleText>{question}</VisibleText>
        </h3>
      </header>
      <div className="assistant-card-body">
        {warning && (
          <p className="tone" data-tone="warn">
            <VisibleText>{warning}</VisibleText>
          </p>
        )}
        <code className="assistant-task">
          <VisibleText>{task}</VisibleText>
        </code>
        {checks.map((check) => (
          <div key={`${check.title}\n${checkText(check)}`}>
            <b>
              <VisibleText>{`Verify: ${check.title}`}</VisibleText>
            </b>
            <pre className="assistant-task">
              <VisibleText>{checkText(check)}</VisibleText>
            </pre>
          </div>
        ))}
        <div className="actions">
          <Button kind="primary" aria-disabled={isWaiting} onClick={() => void answer(true)}>
            {button}
          </Button>
          <Button aria-disabled={isWaiting} onClick={() => void answer(false)}>
            Not now
          </Button>
        </div>
      </div>
    </section>
  );
}

/**
 * The full text of a check, so that the user sees what they approve. Each argument is quoted,
 * which shows where it ends: 'a b' and 'c' read "a b" "c", not three words. It is also part of the
 * card's React key for the check.
 */
function checkText(check: VerificationCheck): string {
  if (check.kind === 'command')
    return [check.executable, ...check.args.map((text) => JSON.stringify(text))].join(' ');
  // Only a 'type' step names its target.
  const steps = check.steps.map(
    ({ kind, text, into }) => `${kind}: ${text}${kind === 'type' ? ` → ${into}` : ''}`,
  );
  return [check.url, ...steps].join('\n');
}

interface UndoCardProps {
  offer: AssistantUndoable;
  isSettled: boolean;
  onUndo: () => void;
  onKeep: () => void;
}

function UndoCard({ offer, isSettled, onUndo, onKeep }: UndoCardProps) {
  const { kind, label, detail, auto, action } = offer;
  // Tells what undoing does in each case. An offer without an action gets the text about closing
  // the terminal, unless it is a setting.
  const effect =
    kind === 'setting'
      ? 'Puts the old value back. Nothing else moves.'
      : action?.tool === 'type_in_terminal'
        ? 'Interrupt it. Anything it already did stays done.'
        : 'Closes the terminal, which stops it. Files it already changed stay changed.';
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <section className="card assistant-undo" role="group" aria-label="Undo">
      <div>
        <p>
          <VisibleText>{auto ? `${label} · without asking` : label}</VisibleText>
        </p>
        {detail && (
          <code className="assistant-task">
            <VisibleText>{detail}</VisibleText>
          </code>
        )}
      </div>
      <IconButton
        icon="close"
        small
        className="assistant-keep"
        label="Keep it"
        tip="Keep it — put this away without undoing"
        onClick={() => isSettled && onKeep()}
      />
      <Button
        small
        icon="undo"
        title={effect}
        aria-disabled={!isSettled}
        onClick={() => isSettled && onUndo()}
      >
        Undo
      </Button>
    </section>
  );
}
