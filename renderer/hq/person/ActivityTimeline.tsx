/*
 * Shows the steps of a run as a list with the newest on top, each with an icon, a verb and the
 * time since the start. A long run is cut to its latest steps until the user asks for all of them.
 */
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { formatElapsed } from '../store/labels';
import './ActivityTimeline.css';
import type { RunStep } from './runSteps';

interface ActivityTimelineProps {
  /** The oldest first. */
  steps: readonly RunStep[];
  /** What the run is for, while it goes on. */
  reason?: string;
  /**
   * The zero point of the "+" times, so it must be on the same clock as the ts of the steps.
   */
  startedAt: number;
}

const TIMELINE_LATEST = 12;

/**
 * Partial, so a tone may lack an icon; the list then shows '·'.
 */
const STEP_ICONS: Readonly<Partial<Record<RunStep['tone'], string>>> = {
  start: '▶',
  reading: '◉',
  editing: '✎',
  'running-cmd': '›',
  asking: '?',
  message: '✉',
  'handing-off': '→',
  inbox: '↗',
  ticket: '→',
  done: '✓',
  failed: '✕',
  fallback: '⇄',
  meeting: '◎',
  'waiting-approval': '!',
};

/** What an agent has done in its run, the last step first. */
export function ActivityTimeline({ steps, reason, startedAt }: ActivityTimelineProps) {
  // Stays above the early return, because React needs the same hooks in each render, with or
  // without steps.
  const [isWhole, setWhole] = useState(false);
  if (steps.length === 0) {
    return (
      <div className="empty">
        <h3 className="title">No activity this session</h3>
        <p>When they work, every file read, command run and change shows up here.</p>
      </div>
    );
  }
  // Cuts from the end, as the newest steps are last: of 15 steps, 4 to 15 remain, and toReversed
  // then puts 15 on top without changing the prop.
  const shown = isWhole ? steps : steps.slice(-TIMELINE_LATEST);
  return (
    <div className="run-steps">
      {reason && <p className="soft">Working on: {reason}</p>}
      <ol>
        {shown.toReversed().map(({ key, ts, verb, text, tone, code }) => (
          <li key={key} data-step={tone}>
            <i aria-hidden="true">{STEP_ICONS[tone] ?? '·'}</i>
            <div>
              <b>{verb}</b> <span className="label">+{formatElapsed(ts - startedAt)}</span>
              {text && (
                <p className={code ? 'code' : undefined} title={text}>
                  {text}
                </p>
              )}
            </div>
          </li>
        ))}
      </ol>
      {steps.length > TIMELINE_LATEST && (
        <Button kind="quiet" small onClick={() => setWhole(!isWhole)}>
          {isWhole ? 'Show the latest only' : `Show all ${steps.length} steps`}
        </Button>
      )}
    </div>
  );
}
