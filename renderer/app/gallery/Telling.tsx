/*
 * Shows how the interface reports what is going on: notices, progress in several forms,
 * placeholders while loading, empty places and failures, and at the end the splitters. The reports
 * are fixed examples with constant values. Only the splitters keep state: Telling holds the size
 * of the first pane, hands it to both the pane and its splitter, and takes the new size back
 * through onChange, so the two move together.
 */
import { useState } from 'react';
import { Button } from '../controls/Button';
import { Empty } from '../controls/Empty';
import { Failure } from '../controls/Failure';
import { Loading } from '../controls/Loading';
import { Notice } from '../controls/Notice';
import { PendingDots } from '../controls/PendingDots';
import { Progress, Ring, Ticks } from '../controls/Progress';
import { Skeleton } from '../controls/Skeleton';
import { Spinner } from '../controls/Spinner';
import { Splitter } from '../controls/Splitter';
import { Section, Show } from './Section';

export function Telling() {
  // A number of pixels, since React adds the unit to a bare width. It starts at 120, the same as
  // the splitter's initial, and the splitter is given 60 and 300 as its bounds.
  const [width, setWidth] = useState(120);
  // A fraction of the height and not pixels, hence the unit "share" on its splitter. The pane
  // multiplies by 100 for its style: 0.5 becomes "50%", and the bounds 0.2 and 0.8 stand for 20%
  // and 80%.
  const [share, setShare] = useState(0.5);
  // In both splitter examples only the pane before the splitter has a size; the one after it has
  // flex 1 and takes what is left, so no second value has to be kept in step.
  return (
    <Section title="Telling">
      <Show about="Notice: in its place, or as a banner">
        <div className="gallery-wide">
          <Notice
            action={<Button small>Restart now</Button>}
            onDismiss={() => {}}
            dismissLabel="Hide until next launch"
          >
            Brenvik 2.4 is installed; its background service still runs version 2.3.
          </Notice>
          <Notice tone="danger" action={<Button small>Pull</Button>}>
            Committed, but the push failed: the remote has newer commits.
          </Notice>
          <Notice tone="success" icon="check">
            Everything is in your project.
          </Notice>
        </div>
      </Show>
      <Show about="Progress: bar, unknown length, ticks, ring, busy, thinking">
        <div style={{ width: 160 }}>
          <Progress label="Parts finished" value={0.6} />
        </div>
        <div style={{ width: 160 }}>
          <Progress label="Downloading" />
        </div>
        <Ticks label="74 % used" value={0.74} tone="warn" />
        <Ring label="Context 42% full" value={0.42} />
        <Ring label="Context 90% full" value={0.9} tone="danger" />
        <Spinner label="Working" />
        <PendingDots label="Thinking" />
      </Show>
      <Show about="Loading keeps the shape; nothing says what to do next; a fault says what helps">
        <div style={{ width: 200 }}>
          <Skeleton />
        </div>
        <Loading>Loading changes…</Loading>
        <Empty icon="terminal" action={<Button>New shell</Button>}>
          No shells open in this project.
        </Empty>
        <Failure onRetry={() => {}}>The pull requests could not be read.</Failure>
      </Show>
      <Show about="Splitter: drag it, or move it with the arrows">
        <div className="gallery-panes">
          <span style={{ width }} />
          <Splitter
            label="Resize sidebar"
            value={width}
            min={60}
            max={300}
            initial={120}
            onChange={setWidth}
          />
          <span style={{ flex: 1 }} />
        </div>
        <div className="gallery-panes" style={{ flexDirection: 'column' }}>
          <span style={{ height: `${share * 100}%` }} />
          <Splitter
            label="Resize panes"
            unit="share"
            orientation="horizontal"
            value={share}
            min={0.2}
            max={0.8}
            onChange={setShare}
          />
          <span style={{ flex: 1 }} />
        </div>
      </Show>
    </Section>
  );
}
