import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { useVirtualizer } from '@tanstack/react-virtual';
import {
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { EmptyNote } from '../controls/EmptyNote';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import { HQ_FEED_OVERSCAN, HQ_FEED_ROW_HEIGHTS } from './feedPanel';
import { createFeed, type FeedFilter, MOST_FEED_ROWS, namesOf, receiverOf } from './feedRows';
import { HqFeedRow } from './HqFeedRow';

interface FeedListProps {
  company: HqCompany;
  roster: readonly StaffAgent[];
  filter: FeedFilter;
  /** Another number brings the end into view. */
  sent: number;
}

/** This near to the end, the user reads along; this near to the start, older events are read. */
const NEAR_END_PX = 40;
const NEAR_START_PX = 80;
const DAY = new Intl.DateTimeFormat(undefined, { weekday: 'long', month: 'short', day: 'numeric' });

/** The rows in sight. New ones come in at the end, and what the user reads further up stays in its place. */
export function FeedList({ company, roster, filter, sent }: FeedListProps) {
  const origin = useHqField((hq) => hq.origin);
  const log = useHqField((hq) => hq.log);
  const tickets = useHqField((hq) => hq.office.tickets);
  const oldestSeq = useHqField((hq) => hq.oldestSeq);
  const [feedRows] = useState(createFeed);
  const nameOf = useMemo(() => namesOf(roster), [roster]);
  const agents = useMemo(() => new Map(roster.map((agent) => [agent.id, agent])), [roster]);
  const items = feedRows({ origin, log, tickets, nameOf }, filter);

  const isNewDay = (index: number) => items[index]?.day !== items[index - 1]?.day;
  const area = useRef<HTMLDivElement>(null);
  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => area.current,
    getItemKey: useCallback((index: number) => items[index]?.id ?? index, [items]),
    estimateSize: (index) =>
      HQ_FEED_ROW_HEIGHTS[items[index]?.kind ?? 'event'] +
      (isNewDay(index) ? HQ_FEED_ROW_HEIGHTS.day : 0),
    overscan: HQ_FEED_OVERSCAN,
    anchorTo: 'end',
  });
  const { keepEnd, goToEnd, noteScroll, noteScrollEnd } = useEndInView(area, rows.scrollToEnd);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the reasons to go to the end
  useLayoutEffect(goToEnd, [filter, sent]);
  // Rows take another height in another width.
  useLayoutEffect(keepEnd);

  function readOlder() {
    const isNearStart = area.current && area.current.scrollTop < NEAR_START_PX;
    if (!isNearStart || oldestSeq <= 1 || items.length >= MOST_FEED_ROWS) return;
    // The next look at the start asks again.
    hqActions.loadOlder().catch(() => undefined);
  }
  // A filter may leave fewer rows than the panel has room for, and then nobody can scroll.
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each part of the log
  useEffect(readOlder, [oldestSeq, filter]);

  const hasPlaces = company.grants.length > 1 && !filter.projectId;
  const placeOf = (projectId?: string) =>
    hasPlaces ? company.grants.find((grant) => grant.projectId === projectId)?.name : undefined;

  return (
    <div
      ref={area}
      className="feed-list"
      role="log"
      aria-label="Chat and activity"
      // Hundreds of events a minute are too many to be read out.
      aria-live="off"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      onScroll={() => {
        noteScroll();
        readOlder();
      }}
      onScrollEnd={noteScrollEnd}
    >
      {items.length === 0 && <EmptyNote>{emptyText(filter)}</EmptyNote>}
      <div className="feed-rows" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ key, index, start }) => {
          const row = items[index];
          if (!row) return null;
          const isMessage = row.kind === 'message';
          const actor = isMessage ? row.message.from : row.actor;
          return (
            <div
              key={key}
              ref={rows.measureElement}
              data-index={index}
              style={{ translate: `0 ${start}px` }}
            >
              {isNewDay(index) && <h3 className="feed-day">{DAY.format(row.day)}</h3>}
              <HqFeedRow
                row={row}
                who={actor && nameOf(actor)}
                to={isMessage ? receiverOf(row.message, nameOf) : undefined}
                where={placeOf(row.projectId)}
                agent={isMessage ? agents.get(row.message.from) : undefined}
              />
            </div>
          );
        })}
      </div>
    </div>
  );
}

/** The end stays in view in a panel that changes its size, until the user scrolls up. */
function useEndInView(area: RefObject<HTMLDivElement | null>, scrollToEnd: () => void) {
  const isFollowing = useRef(true);
  const last = useRef({ top: 0, height: 0 });
  const note = ({ scrollTop: top, scrollHeight, clientHeight }: HTMLElement) => {
    last.current = { top, height: scrollHeight - clientHeight };
    return last.current.height - top;
  };
  function keepEnd(): void {
    if (!area.current || !isFollowing.current) return;
    if (note(area.current) > 1) scrollToEnd();
    note(area.current);
  }
  const latest = useEffectEvent(keepEnd);
  useEffect(() => {
    if (!area.current) return;
    const observer = new ResizeObserver(() => latest());
    observer.observe(area.current);
    return () => observer.disconnect();
  }, [area]);

  return {
    keepEnd,
    goToEnd() {
      isFollowing.current = true;
      scrollToEnd();
    },
    /** Rows that grow move the end away, too. Only the user moves up while nothing grows. */
    noteScroll() {
      if (!area.current) return;
      const before = last.current;
      const isNear = note(area.current) < NEAR_END_PX;
      const isMovedUp = last.current.height === before.height && last.current.top < before.top;
      // Even a small step up is not undone by the next event while the user is on the way.
      if (isMovedUp) isFollowing.current = false;
      else if (isNear) isFollowing.current = true;
    },
    noteScrollEnd() {
      if (area.current && note(area.current) < NEAR_END_PX) isFollowing.current = true;
    },
  };
}

function emptyText({ tab, search }: FeedFilter): string {
  if (search.trim()) return 'Nothing matches.';
  if (tab === 'chat') return 'Quiet so far — the team talks here as it works.';
  return 'Nothing has happened yet.';
}
