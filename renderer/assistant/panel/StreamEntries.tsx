/*
 * Draws the single rows of the stream. Each is memoised, so an entry added at the end leaves the
 * earlier rows alone as long as their props stay equal. Of these rows, only the answer reads a
 * store.
 */
import { memo } from 'react';
import { Dot } from '../../app/controls/Dot';
import { Icon } from '../../app/controls/Icon';
import { Markdown } from '../../app/markdown/Markdown';
import { type Store, useStorePart } from '../../app/store';
import type { ChatCopy } from './assistantChat';
import type { FeedRow } from './describeFeedEvent';

/**
 * The direction follows the text itself, so a question in Arabic runs from the right.
 */
export const Question = memo(({ text, heard }: { text: string; heard?: boolean }) => (
  <p className="bubble" dir="auto" data-heard={heard || undefined}>
    {text}
  </p>
));

/** Without a text, it shows the answer that is being streamed. */
export const Answer = memo(({ text, copy }: { text?: string; copy: Store<ChatCopy> }) => {
  // With a text given, the selector yields '' at every change, so finished answers stay still
  // while another grows. An empty text still counts as finished, since only undefined means
  // streaming.
  const partial = useStorePart(copy, (now) => (text === undefined ? now.partial : ''));
  return <Markdown content={text ?? partial} streaming={text === undefined} />;
});

/**
 * The detail may be cut to fit, and its title holds the whole.
 */
export const ToolUse = memo(({ tool, detail }: { tool: string; detail?: string | undefined }) => (
  <div className="step">
    <Icon name="check" />
    <b>{tool}</b>
    {detail && (
      <code className="cut" title={detail}>
        {detail}
      </code>
    )}
  </div>
));

const TONES = { ok: 'success', fail: 'danger', info: undefined } as const;

interface EventRowProps extends FeedRow {
  /** "4m" */
  age: string;
}

/** It gets plain texts, so that it is drawn again only when one of them changes. */
export const EventRow = memo(({ icon, text, where, age }: EventRowProps) => {
  return (
    <div className="step assistant-event">
      <Dot tone={TONES[icon]} />
      <span className="cut" title={text}>
        {text}
      </span>
      {where && (
        <span className="chip" title={where}>
          <span className="cut">{where}</span>
        </span>
      )}
      <time>{age}</time>
    </div>
  );
});
