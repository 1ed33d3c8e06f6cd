/*
 * Shows as a small ring how much of the model's context window the chat fills, with the breakdown
 * in a tooltip. Both inputs are calmed before they reach estimateContextUse: the messages stand
 * still while a turn runs, and the size of the draft is read with a delay. The thread is therefore
 * measured again only when the settled messages or the summary change, and not for a typed key.
 */
import type { ChatSummary } from '@brenvik/shared-types';
import { type CSSProperties, useEffect, useMemo, useState } from 'react';
import { Tooltip } from '../../app/controls/Tooltip';
import type { ChatMessageRecord } from '../chatMessage';
import { type ChatDraft, chatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { useChatState } from '../runtime/useChatState';
import { type ContextUse, estimateContextUse, formatTokenCount, measureThread } from './contextUse';
import type { ChatSetup } from './useChatSetup';

const DELAY_MS = 250;
/**
 * The tone changes above this share, not at it: 0.85 is still plain, 0.86 is not.
 */
const HIGH = 0.85;

const sizeOf = ({ text, pasted, references, attachments }: ChatDraft) => ({
  chars: [text, ...pasted.map((one) => one.text), ...references.map((path) => `@${path}`)].join(' ')
    .length,
  hasImages: attachments.length > 0,
});

/** Follows the draft, but not every key. */
function useDraftSize(chatId: string) {
  const draft = chatDraft(chatId);
  const [size, setSize] = useState(() => sizeOf(draft.snapshot()));
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stop = draft.subscribe(() => {
      // The first change starts the timer and later ones fall into the same wait, so steady typing
      // still updates the size. The draft is read when the timer fires and so includes the last
      // key. The timer has to be cleared first, or no later change could start another.
      timer ??= setTimeout(() => {
        timer = undefined;
        setSize(sizeOf(draft.snapshot()));
      }, DELAY_MS);
    });
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [draft]);
  return size;
}

/** While a turn runs, the thread as it was before. */
function useSettledMessages(chat: ChatRuntime): readonly ChatMessageRecord[] {
  const idle = useChatState(chat, ({ isBusy, messages }) => (isBusy ? undefined : messages));
  const [last, setLast] = useState(() => idle ?? chat.state.snapshot().messages);
  // Setting state while rendering is allowed here because the comparison ends it: on the next pass
  // last equals idle.
  if (idle && idle !== last) setLast(idle);
  return idle ?? last;
}

const tokens = (count: number) => `${count.toLocaleString()} tokens`;

function detailOf(use: ContextUse): readonly string[] {
  const { source, observed, since, draft, window, hasUncountedImages } = use;
  const observedLine = {
    reported: `${tokens(observed)} — provider-reported`,
    measured: `≈${tokens(observed)} — measured from the last request`,
    estimated: `≈${tokens(observed)} — estimated, no turn has reported yet`,
    none: 'Nothing sent yet',
  }[source];
  return [
    observedLine,
    since > 0 && `≈${tokens(since)} added since that turn`,
    draft > 0 && `≈${tokens(draft)} in the composer`,
    window === undefined
      ? 'no context window published for this model'
      : `of a ${window.toLocaleString()}-token window`,
    hasUncountedImages && "images not counted — their cost is the model's own",
  ].filter((line) => line !== false);
}

interface ContextRingProps {
  chat: ChatRuntime;
  chatId: string;
  setup: ChatSetup;
  summary: ChatSummary | undefined;
}

/** How full the window of the model is. */
export function ContextRing({ chat, chatId, setup, summary }: ContextRingProps) {
  const messages = useSettledMessages(chat);
  const thread = useMemo(() => measureThread(messages, summary), [messages, summary]);
  const draft = useDraftSize(chatId);
  const { providerId, modelId, model } = setup;
  const use = estimateContextUse(
    { providerId, modelId, contextWindow: model?.contextWindow },
    thread,
    draft,
  );
  if (use.used === 0) return null;
  const about = use.isApproximate ? '≈' : '';
  const share = use.ratio;
  // Rounded for the label, while the ring shows at least 2 percent. A ratio of 0.004 reads "0%
  // full" but is drawn as 0.02, so that a used window does not look empty.
  const percent = share === undefined ? undefined : Math.round(share * 100);
  const label =
    percent === undefined
      ? `Context: ${about}${formatTokenCount(use.used)} tokens`
      : `Context ${about}${percent}% full`;
  return (
    <Tooltip label={label} detail={detailOf(use)}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard reaches what the tooltip tells */}
      <span className="composer-ring" role="img" aria-label={label} tabIndex={0}>
        <i
          className="ring"
          data-tone={share !== undefined && share > HIGH ? 'danger' : undefined}
          style={
            { '--value': percent === undefined ? 0 : Math.max(percent, 2) / 100 } as CSSProperties
          }
        />
      </span>
    </Tooltip>
  );
}
