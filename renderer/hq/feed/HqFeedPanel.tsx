/*
 * Draws the feed with its filters, its settings and the form for messages, next to a splitter that
 * resizes it. The panel holds the filter and passes it to `FeedList`, which picks the rows.
 * `dockFor` decides from the room where the panel stands, and `useFeedSize` then gives the size
 * for that side. Sending raises a counter here, which takes the list to its end.
 */
import { findMentions } from '@brenvik/shared-types';
import { useMemo, useState } from 'react';
import { IconButton } from '../../app/controls/IconButton';
import { Popover } from '../../app/controls/Popover';
import { SearchField } from '../../app/controls/SearchField';
import { Segmented } from '../../app/controls/Segmented';
import { Select } from '../../app/controls/Select';
import { Splitter } from '../../app/controls/Splitter';
import { useSending } from '../controls/useSending';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import { MessageForm } from '../talk/MessageForm';
import { FeedList } from './FeedList';
import {
  type FeedDock,
  HQ_FEED_MAX_SHARE,
  HQ_FEED_MIN_HEIGHT,
  HQ_FEED_MIN_WIDTH,
  loadFeedDock,
  loadFeedSize,
  saveFeedDock,
  saveFeedSize,
} from './feedPanel';
import type { FeedTab } from './feedRows';
import './HqFeedPanel.css';

interface HqFeedPanelProps {
  /** The room that the panel shares with the floor. */
  room: { readonly width: number; readonly height: number };
}

/** What the team says and does, beside or below the floor. */
export function HqFeedPanel({ room }: HqFeedPanelProps) {
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const [tab, setTab] = useState<FeedTab>('all');
  const [projectId, setProjectId] = useState('');
  const [search, setSearch] = useState('');
  // A count and not a flag, because the list goes to the end whenever the number changes, also for
  // a second message in a row.
  const [sent, setSent] = useState(0);
  // The list compares the filter by identity. A new object on each render would take it to the end
  // again and again, away from what the user reads.
  const filter = useMemo(() => ({ tab, projectId, search }), [tab, projectId, search]);
  // The choice and the place in use are kept apart. In a narrow window the panel stands at the
  // bottom while the settings still show "Left", and it returns there once the window is wide
  // enough.
  const [chosenDock, setDock] = useState(loadFeedDock);
  const dock = dockFor(chosenDock, room);
  const [size, setSize] = useFeedSize(dock, room);

  function moveTo(next: FeedDock) {
    setDock(next);
    saveFeedDock(next);
  }
  return (
    <>
      <Splitter
        label="Resize chat and activity"
        tip="Drag to resize"
        orientation={dock === 'bottom' ? 'horizontal' : 'vertical'}
        after={dock !== 'left'}
        {...size}
        onChange={setSize}
      />
      <section
        className="hq-feed"
        data-dock={dock}
        aria-label="Chat and activity"
        style={{ flexBasis: size.value }}
      >
        <header className="feed-head">
          <Segmented
            tabs
            label="Show"
            value={tab}
            onChange={setTab}
            options={[
              { value: 'all', label: 'Everything' },
              { value: 'chat', label: 'Chat' },
              { value: 'activity', label: 'Activity' },
            ]}
          />
          {company.grants.length > 1 && (
            <Select
              label="Project"
              labelHidden
              title="Project"
              value={projectId}
              onChange={setProjectId}
              options={[
                { value: '', label: 'All projects' },
                ...company.grants.map((grant) => ({ value: grant.projectId, label: grant.name })),
              ]}
            />
          )}
          <SearchField
            label="Search chat and activity"
            placeholder="Search"
            value={search}
            onChange={setSearch}
          />
          <Popover
            label="Chat and activity settings"
            trigger={
              <IconButton small icon="gear" label="Chat and activity settings" tip="Settings" />
            }
          >
            <div className="feed-setting">
              <span>Position</span>
              <Segmented
                label="Position"
                value={chosenDock}
                onChange={moveTo}
                options={[
                  { value: 'left', label: 'Left' },
                  { value: 'bottom', label: 'Bottom' },
                  { value: 'right', label: 'Right' },
                ]}
              />
            </div>
          </Popover>
          <IconButton
            small
            icon="close"
            label="Close chat and activity"
            tip="Close"
            onClick={hqActions.toggleFeed}
          />
        </header>
        <FeedList {...{ company, roster, filter, sent }} />
        {tab !== 'activity' && <FeedComposer onSend={() => setSent((count) => count + 1)} />}
      </section>
    </>
  );
}

/** A panel at the side of a small window would leave nothing of the floor, so it stands below it for as long. */
const dockFor = (chosen: FeedDock, { width }: HqFeedPanelProps['room']): FeedDock =>
  width * HQ_FEED_MAX_SHARE < HQ_FEED_MIN_WIDTH ? 'bottom' : chosen;

/** The height at the bottom, the width at a side. What the window has no room for comes back with a larger one. */
function useFeedSize(dock: FeedDock, room: HqFeedPanelProps['room']) {
  // Left and right share one width, so moving between them keeps the size.
  const side = dock === 'bottom' ? 'height' : 'width';
  const [sizes, setSizes] = useState({
    height: loadFeedSize('height'),
    width: loadFeedSize('width'),
  });
  const min = side === 'height' ? HQ_FEED_MIN_HEIGHT : HQ_FEED_MIN_WIDTH;
  // In a very small room the share may fall below the minimum. The maximum is then raised to it,
  // so the range of the splitter never turns around.
  const max = Math.max(Math.round(room[side] * HQ_FEED_MAX_SHARE), min);
  // Only the side in use changes; the size for the other one waits until the panel moves there.
  function setSize(pixels: number) {
    setSizes({ ...sizes, [side]: Math.round(pixels) });
    saveFeedSize(side, pixels);
  }
  // The limit applies to what is shown, not to what is stored: a width of 750 in a room that
  // allows 600 is drawn as 600, and as 750 again when there is room.
  return [{ value: Math.min(sizes[side], max), min, max }, setSize] as const;
}

/** Writes to the whole team, or to the first person whom the text mentions. */
function FeedComposer({ onSend }: { onSend: () => void }) {
  // The form is gone while the Activity tab is open. Its text survives that, as `useSending` keeps
  // it under the key "feed".
  const roster = useHqField((hq) => hq.roster);
  const { grants } = useHqField((hq) => hq.company);
  const { text, setText, canSend, submit } = useSending('feed', (body) => {
    const [first] = findMentions(body, roster, grants).agents;
    // Called before the post is answered, so the list already follows its end when the message
    // comes in. This happens for a message that fails, too.
    onSend();
    return hqActions.post(first?.id ?? 'all', body);
  });
  // The hint shows a first name from the roster, "Maya" for "Maya Lind". `||` covers both an empty
  // roster and an empty name.
  const firstName = roster[0]?.name.split(' ', 1)[0] || 'name';
  return (
    <MessageForm
      className="feed-composer"
      {...{ text, setText, canSend }}
      send={submit}
      agents={roster}
      projects={grants}
      label="Message the team"
      hint={`@${firstName} to address one, @project for a project`}
    />
  );
}
