import type { RunLogLine } from '@brenvik/shared-types/agents';
import { memo, type ReactNode } from 'react';
import { classes } from '../../app/controls/classes';
import { useFollow } from '../../app/useFollow';
import { ClampedLines } from './ClampedLines';
import { parseAgentSay } from './parseAgentSay';
import { useDrawnFrom } from './useDrawnFrom';
import './RunTerminal.css';

interface RunTerminalProps {
  log: { readonly runId: string; readonly lines: readonly RunLogLine[] } | undefined;
  /** The agent is at work, so more lines will follow. */
  live: boolean;
  /** The name of the agent. */
  name: string;
}

const OUTPUT_LINES_SHOWN = 8;
const BRIEF_LINES_SHOWN = 2;
const NEAR_END_PX = 24;

/** What an agent does, line by line, as a coding agent shows it in a terminal. */
export function RunTerminal({ log, live, name }: RunTerminalProps) {
  const { area, content, isFollowing, leave } = useFollow(false, NEAR_END_PX);
  const lines = log?.lines ?? NO_LINES;
  const from = useDrawnFrom({ area, content, items: lines, keyOf, isFollowing });

  return (
    // biome-ignore lint/a11y/useSemanticElements: the area is shared with other logs
    <div
      ref={area}
      className="run-terminal"
      // It stays dark in light themes.
      data-theme="dark"
      role="region"
      aria-label={`Run log of ${name}`}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      // Who unfolds an output wants to read it, so the log does not run on to its end.
      onClickCapture={({ target }) => {
        if (target instanceof Element && target.closest('button')) leave();
      }}
    >
      <div ref={content}>
        {lines.length === 0 && (
          <p className="run-quiet">
            {live
              ? `${name} is starting…`
              : `Nothing yet — ${name}'s next turn shows here as it runs.`}
          </p>
        )}
        {lines.slice(from).map((line) => (
          <LogLine key={keyOf(line)} line={line} />
        ))}
        {live && lines.length > 0 && <i className="run-caret" aria-hidden="true" />}
      </div>
    </div>
  );
}

const NO_LINES: readonly RunLogLine[] = [];

/** A log drops its oldest lines, so a position is no lasting key. */
const keys = new WeakMap<RunLogLine, number>();
let lastKey = 0;
function keyOf(line: RunLogLine): number {
  const key = keys.get(line) ?? ++lastKey;
  keys.set(line, key);
  return key;
}

const TIME = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });
const clockLabel = (time: number) => TIME.format(time);

const Marked = ({
  mark,
  look,
  children,
}: {
  mark: string;
  look?: string | false;
  children: ReactNode;
}) => (
  <div className={classes('run-line', look)}>
    <span className="run-mark" data-mark={mark} aria-hidden="true">
      {mark}
    </span>
    <div>{children}</div>
  </div>
);

const LogLine = memo(function LogLine({ line }: { line: RunLogLine }) {
  // Lines come from outside, and some kinds may lack their text.
  const { text = '' } = line;
  switch (line.k) {
    case 'start':
      return (
        <p className="run-start">
          {clockLabel(line.ts)} · {text}
        </p>
      );
    case 'you':
    case 'from':
      return (
        <Marked mark=">" look="run-message">
          {line.k === 'from' && <b>{line.who}: </b>}
          {text}
        </Marked>
      );
    case 'prompt':
      return (
        <div className="run-line run-quiet">
          <b>Brief</b>
          <div>
            <ClampedLines text={text} lines={BRIEF_LINES_SHOWN}>
              {(lines) => lines.join('\n')}
            </ClampedLines>
          </div>
        </div>
      );
    case 'think':
      return (
        <Marked mark="✻" look="run-thought">
          {text}
        </Marked>
      );
    case 'tool':
      return (
        <Marked mark="⏺">
          <b>{line.tool}</b>
          {text && `(${text})`}
        </Marked>
      );
    case 'out':
      return (
        <Marked mark="⎿" look={line.error ? 'run-output run-error' : 'run-output'}>
          <ClampedLines text={text} lines={OUTPUT_LINES_SHOWN}>
            {(lines) => lines.join('\n')}
          </ClampedLines>
        </Marked>
      );
    case 'edit':
      return (
        <Marked mark="⎿" look="run-output">
          Changed {line.path}
          <ClampedLines text={text} lines={OUTPUT_LINES_SHOWN * 2}>
            {diffLines}
          </ClampedLines>
        </Marked>
      );
    case 'say': {
      const { reply, actions } = parseAgentSay(text);
      return (
        <>
          {reply && (
            <Marked mark="⏺" look="run-reply">
              {reply}
            </Marked>
          )}
          {actions.map((action, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines of one answer never change
            <Marked key={index} mark="↳" look="run-action">
              {action}
            </Marked>
          ))}
        </>
      );
    }
    case 'end':
      return (
        <Marked mark={line.error ? '✗' : '✻'} look={line.error ? 'run-error' : 'run-quiet'}>
          {text}
        </Marked>
      );
    default:
      return null;
  }
});

const diffLines = (lines: readonly string[]) =>
  lines.map((line, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the lines of one diff never change
    <div key={index} className={lookOfDiffLine(line)}>
      {line || ' '}
    </div>
  ));

function lookOfDiffLine(line: string): string | undefined {
  if (line.startsWith('+')) return 'run-added';
  if (line.startsWith('-')) return 'run-removed';
  return undefined;
}
