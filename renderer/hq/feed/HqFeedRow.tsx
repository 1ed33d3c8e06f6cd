import type { StaffAgent } from '@brenvik/shared-types';
import { memo } from 'react';
import { useAuthContext } from '../../account/AuthProvider';
import { Avatar } from '../../app/controls/Avatar';
import { Dot } from '../../app/controls/Dot';
import { Markdown } from '../../app/markdown/Markdown';
import { MiniAvatar } from '../controls/MiniAvatar';
import { officeClock } from '../store/labels';
import { CREW_KIND_LABELS } from '../talk/crewKindLabels';
import type { FeedTone } from './feedEventText';
import type { FeedEventRow, FeedMessageRow, FeedRow } from './feedRows';

interface HqFeedRowProps {
  row: FeedRow;
  /** Who did or said it. */
  who?: string;
  /** To whom a message was said. */
  to?: string;
  /** The name of the project, when there are several. */
  where?: string;
  /** Who has written a message. */
  agent?: StaffAgent;
}

/** One line of the feed: something that happened, or something that was said. */
export const HqFeedRow = memo(function HqFeedRow({ row, ...names }: HqFeedRowProps) {
  return row.kind === 'event' ? (
    <EventRow row={row} {...names} />
  ) : (
    <MessageRow row={row} {...names} />
  );
});

const TONE_COLORS: Readonly<Record<FeedTone, string>> = {
  bad: 'var(--danger)',
  good: 'var(--stage-done)',
  you: 'var(--lamp)',
};

type RowProps<Row> = Omit<HqFeedRowProps, 'row'> & { row: Row };

const EventRow = ({ row, who, where }: RowProps<FeedEventRow>) => (
  <div className="feed-event">
    <Dot color={row.tone ? TONE_COLORS[row.tone] : 'var(--line-strong)'} />
    <span className="cut" title={who ? `${who} ${row.text}` : row.text}>
      {who && <b>{who}</b>} {row.text}
    </span>
    <RowEnd {...{ where, ts: row.ts }} />
  </div>
);

function MessageRow({ row, who, to, where, agent }: RowProps<FeedMessageRow>) {
  const { from, kind, body } = row.message;
  const isUser = from === 'user';
  return (
    <div className="feed-message" data-user={isUser || undefined}>
      {isUser ? (
        <UserAvatar />
      ) : (
        <MiniAvatar size="sm" agent={agent ?? { name: who ?? from, hue: 0 }} />
      )}
      <p className="feed-said">
        <span className="cut">
          <b>{who}</b> {CREW_KIND_LABELS[kind] || '→'} {to}
        </span>
        <RowEnd {...{ where, ts: row.ts }} />
      </p>
      {isUser ? <p className="feed-body">{body}</p> : <Markdown content={body} />}
    </div>
  );
}

const RowEnd = ({ where, ts }: { where?: string; ts: number }) => (
  <>
    {where && <span className="feed-where cut">{where}</span>}
    <time className="feed-time">{officeClock(ts)}</time>
  </>
);

/** The picture of the signed-in user, or the first letter of the name. */
function UserAvatar() {
  const { user } = useAuthContext();
  return <Avatar name={user?.name || user?.email || 'You'} picture={user?.avatar ?? undefined} />;
}
