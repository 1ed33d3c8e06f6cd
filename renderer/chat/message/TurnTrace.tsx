import type { TraceActivityStep } from '@brenvik/shared-types';
import { useState } from 'react';
import { Caret, Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { counted, formatDuration } from '../../app/format';
import type { StoryPart } from './turnStory';

interface TurnTraceProps {
  steps: readonly TraceActivityStep[];
  story: readonly StoryPart[] | undefined;
  startedAt: number | undefined;
  endedAt: number | undefined;
  running: boolean;
  /** The turn has begun its answer. */
  writing: boolean;
  /** It waits for another turn. */
  queuedBehind: boolean;
  worktreePath: string;
  onStop: (() => void) | undefined;
}

export function TurnTrace({ steps, startedAt, endedAt, running, onStop }: TurnTraceProps) {
  const [isOpen, setOpen] = useState(running);
  const title = running
    ? 'Working…'
    : startedAt && endedAt
      ? `Worked for ${formatDuration(endedAt - startedAt)}`
      : counted(steps.length, 'step');
  return (
    <div className="trace">
      <header>
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {title}
          <Caret />
        </button>
        {onStop && <IconButton icon="stop" label="Stop this turn" small onClick={onStop} />}
      </header>
      {isOpen && (
        <ul>
          {steps.map(({ id, tool, detail }) => (
            <li key={id} className="step">
              <Icon name="check" />
              <b>{tool}</b>
              <code>{detail}</code>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
