/*
 * Draws the inbox as one flat list of keys, in which headings, notes and items are all rows, so
 * that VirtualRows can handle a list of any length. The items are first split into waiting and
 * settled ones, then turned into keys, and rowOf turns a key back into what is drawn. Whether the
 * settled ones are unfolded is held by the parent. On its return from an item's page the list is
 * mounted anew and picks the row that gets the focus.
 */
import type { InboxDecision, InboxItem, StaffAgent } from '@brenvik/shared-types';
import { useEffect, useMemo, useState } from 'react';
import { Badge } from '../../app/controls/Badge';
import { Button } from '../../app/controls/Button';
import { Dot, Lamp } from '../../app/controls/Dot';
import { Empty } from '../../app/controls/Empty';
import { Group } from '../../app/controls/Group';
import { IconButton } from '../../app/controls/IconButton';
import { Row } from '../../app/controls/Row';
import type { Tone } from '../../app/controls/tone';
import { VirtualRows } from '../../app/controls/VirtualRows';
import { EmptyNote } from '../controls/EmptyNote';
import { MiniAvatar } from '../controls/MiniAvatar';
import { hqActions } from '../store/hqActions';
import { replacedReports } from '../store/waiting';
import { decidedLabel, wordsOf } from './inboxItems';

type Decisions = Readonly<Record<string, InboxDecision>>;

interface InboxListProps {
  /** The oldest first. */
  items: readonly InboxItem[];
  roster: readonly StaffAgent[];
  decisions: Decisions;
  projectName: (item: InboxItem) => string | undefined;
  /** Its row gets the focus when the user comes back from it. */
  lastOpenId: string | undefined;
  /** The decided ones are shown. */
  isExpanded: boolean;
  onExpand: (isExpanded: boolean) => void;
  onOpen: (itemId: string) => void;
}

/**
 * These keys share one list with the item ids, and rowOf tests them first, so no item may have one
 * of these words as its id.
 */
const WAITING = 'waiting';
const ALL_DONE = 'all done';
const DECIDED = 'decided';
/**
 * The decided heading is not counted here, because it holds a button that folds the list and can
 * take the focus.
 */
const isHeading = (key: string | undefined) => key === WAITING || key === ALL_DONE;

const DECIDED_TONES: Readonly<Record<InboxDecision, Tone>> = {
  applied: 'success',
  declined: 'danger',
  changes: 'warn',
};

/** What waits for the user, and below it what was decided. */
export function InboxList(props: InboxListProps) {
  const { items, roster, decisions, projectName, lastOpenId, isExpanded, onExpand, onOpen } = props;
  const { waiting, decided, clearable } = useMemo(
    () => groupsOf(items, decisions),
    [items, decisions],
  );
  const agents = useMemo(() => new Map(roster.map((agent) => [agent.id, agent])), [roster]);

  const shown = [...waiting, ...(isExpanded ? decided : [])];
  // Holds only the items that have a row now. Folded ones are not found here, and have no key
  // either.
  const byId = new Map(shown.map((item) => [item.id, item]));
  // With items a and b waiting and c decided but folded, the keys are waiting, a, b, decided. With
  // nothing waiting they are waiting, all done, decided.
  const keys = [
    WAITING,
    ...(waiting.length > 0 ? waiting.map(({ id }) => id) : [ALL_DONE]),
    ...(decided.length > 0 ? [DECIDED] : []),
    ...(isExpanded ? decided.map(({ id }) => id) : []),
  ];

  const [focusOn, setFocusOn] = useState<{ readonly key: string }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the list comes back
  useEffect(() => {
    // Nothing was open before when the inbox first appears, so the focus is left where it is.
    if (lastOpenId === undefined) return;
    // An item that was decided meanwhile may be folded away.
    const key = keys.includes(lastOpenId) ? lastOpenId : keys.find((other) => !isHeading(other));
    // If the item just left is folded away, the first waiting one gets the focus. With none
    // waiting, it is the fold of the decided ones.
    if (key !== undefined) setFocusOn({ key });
  }, []);

  // This return has to stay below the hooks, as React needs the same hooks in each render.
  if (items.length === 0) {
    return (
      <Empty icon="inbox">
        Nothing here yet. Results that need you land here — agents never apply their own work.
      </Empty>
    );
  }
  function rowOf(key: string | undefined) {
    switch (key) {
      case WAITING:
        return (
          <Group
            title={
              <>
                Needs you <Badge count={waiting.length} waiting />
              </>
            }
          />
        );
      case ALL_DONE:
        return <EmptyNote>You're all caught up.</EmptyNote>;
      case DECIDED:
        return (
          <div className="inbox-decided">
            <Group
              title={`Decided ${decided.length}`}
              expanded={isExpanded}
              onToggle={() => onExpand(!isExpanded)}
              end={
                clearable.length > 0 && (
                  <Button
                    kind="quiet"
                    small
                    onClick={() => void hqActions.archive('inbox', clearable)}
                  >
                    Clear all
                  </Button>
                )
              }
            />
          </div>
        );
    }
    const item = key === undefined ? undefined : byId.get(key);
    // An index past the end gives no key, and then there is nothing to draw.
    if (!item) return null;
    const agent = agents.get(item.agentId);
    const decision = decisions[item.id];
    const common = {
      lead: <MiniAvatar agent={agent ?? { name: item.agentId, hue: 0 }} size="sm" />,
      title: item.title,
      tip: item.title,
      onClick: () => onOpen(item.id),
    };
    // Waiting is told by the group and not by a missing decision, since a replaced report has no
    // decision either.
    if (key !== undefined && waiting.includes(item)) {
      // Any part may be missing, such as the project's name, and is dropped together with its
      // separator.
      const meta = [agent?.name ?? item.agentId, wordsOf(item).kind, projectName(item)];
      return (
        <Row {...common} second={meta.filter(Boolean).join(' · ')} end={<KindDot item={item} />} />
      );
    }
    return (
      <Row
        {...common}
        className="inbox-decided-row"
        tools={
          decision !== 'changes' && (
            <IconButton
              icon="close"
              label={`Clear ${item.title}`}
              tip="Clear"
              small
              onClick={() => void hqActions.archive('inbox', [item.id])}
            />
          )
        }
        end={
          <>
            {decision ? decidedLabel(item, decision) : 'Replaced'}
            <Dot tone={decision && DECIDED_TONES[decision]} />
          </>
        }
      />
    );
  }

  return (
    <VirtualRows
      role="list"
      itemRole="listitem"
      aria-label="Inbox"
      className="list inbox-list"
      keys={keys}
      focusOn={focusOn}
      isHeading={(index) => isHeading(keys[index])}
    >
      {(index) => rowOf(keys[index])}
    </VirtualRows>
  );
}

/** The newest first. */
function groupsOf(items: readonly InboxItem[], decisions: Decisions) {
  // toReversed makes a copy, so the list held by the store keeps its order.
  const newestFirst = items.toReversed();
  const replaced = replacedReports(newestFirst, ({ id }) => id in decisions);
  // A report counts as settled without any decision once a later one has replaced it.
  const isSettled = ({ id }: InboxItem) => id in decisions || replaced.has(id);
  const decided = newestFirst.filter(isSettled);
  // With a applied, b sent back for changes and c replaced, all three are listed as decided, but
  // only a and c can be cleared.
  return {
    waiting: newestFirst.filter((item) => !isSettled(item)),
    decided,
    clearable: decided.map(({ id }) => id).filter((id) => decisions[id] !== 'changes'),
  };
}

/**
 * Only a question gets the lamp. A patch is told from the remaining kinds by its tone.
 */
function KindDot({ item: { kind } }: { item: InboxItem }) {
  if (kind === 'question') return <Lamp />;
  return <Dot tone={kind === 'patch' ? 'success' : 'accent'} />;
}
