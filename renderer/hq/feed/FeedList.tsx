import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { useVirtualizer } from '@tanstack/react-virtual';
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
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
    followOnAppend: true,
    scrollEndThreshold: NEAR_END_PX,
  });
  const isEmpty = items.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the reasons to go to the end
  useLayoutEffect(() => rows.scrollToEnd(), [filter, sent, isEmpty, rows]);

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
      onScroll={readOlder}
    >
      {isEmpty && <EmptyNote>{emptyText(filter)}</EmptyNote>}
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

function emptyText({ tab, search }: FeedFilter): string {
  if (search.trim()) return 'Nothing matches.';
  if (tab === 'chat') return 'Quiet so far — the team talks here as it works.';
  return 'Nothing has happened yet.';
}
