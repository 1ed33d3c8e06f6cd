import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import type { ChatMessageRecord } from '../chatMessage';
import { ChatMessage } from './ChatMessage';
import type { ChatMessageActions } from './props';
import '../../app/look/index.css';
import '../thread/ChatThread.css';

/** A long reply as it arrives, beside a page that shows the same text plainly. */
type Kind = 'ours' | 'plain';

const TEXT =
  'The **store** keeps `seven days` for [each station](src/tides.ts), and no more. '.repeat(4);
const CODE = `\`\`\`ts\n${'const high = tideAt(station, "noon"); // metres\n'.repeat(12)}\`\`\``;
const REPLY = Array.from(
  { length: 200 },
  (_, index) => `## Part ${index}\n\n${TEXT}\n\n- one\n- two\n\n${CODE}\n\n`,
).join('');

const none = () => undefined;
const actions = new Proxy({} as ChatMessageActions, { get: () => none });
installFakeBridge();

/** Times of one stream, in milliseconds. */
interface Stream {
  /** What each frame took of the page's time: the new text, its layout and its drawing. */
  readonly work: readonly number[];
  /** From one frame to the next. */
  readonly frames: readonly number[];
}

/** What shows a text, and the area that scrolls. */
interface View {
  readonly show: (text: string) => void;
  readonly area: Element;
}

function plainView(main: HTMLElement): View {
  const text = document.createTextNode('');
  const body = document.createElement('div');
  body.style.whiteSpace = 'pre-wrap';
  body.append(text);
  main.append(body);
  return { area: main, show: (content) => text.appendData(content.slice(text.length)) };
}

function messageView(main: HTMLElement, reply: string): View {
  main.innerHTML =
    '<div class="chat-thread"><div class="chat-scroll"><div class="chat-column"></div></div></div>';
  const [column, area] = ['column', 'scroll'].map((name) => main.querySelector(`.chat-${name}`));
  if (!column || !area) throw new Error('There is no thread.');
  const root = createRoot(column);
  const show = (content: string) => {
    const message: ChatMessageRecord = { id: 'm', role: 'assistant', content, createdAt: 0 };
    root.render(
      <ChatMessage
        {...{ message, actions, live: content.length < reply.length, steps: NO_STEPS }}
        {...{ queuedBehind: false, asking: false, isLast: true, canRetry: false, turnBusy: true }}
        {...{
          canBranch: false,
          canAskAgain: false,
          editing: false,
          editDraft: '',
          badge: undefined,
          found: false,
        }}
        {...{ worktreePath: '/garden', cwd: '/garden', fold: undefined }}
        {...{ archivedPlan: undefined, archivedChanges: undefined }}
      />,
    );
  };
  return { show, area };
}
const NO_STEPS: readonly never[] = [];

/** Adds a piece of the reply at each frame, so many characters a second, and follows the end as a reader would. */
async function stream(kind: Kind, charsPerSecond: number, reply = REPLY): Promise<Stream> {
  document.body.innerHTML = '<main></main>';
  const main = document.querySelector('main') as HTMLElement;
  const { show, area } = { ours: messageView, plain: plainView }[kind](main, reply);
  const work: number[] = [];
  const frames: number[] = [];
  const start = await nextFrame();
  let last = start;
  for (let shown = 0; shown < reply.length; ) {
    const frame = await nextFrame();
    frames.push(frame - last);
    last = frame;
    shown = Math.min(Math.round(((frame - start) / 1000) * charsPerSecond), reply.length);
    const begin = performance.now();
    flushSync(() => show(reply.slice(0, shown)));
    area.scrollTop = area.scrollHeight;
    await drawn();
    work.push(performance.now() - begin);
  }
  if (!main.textContent) throw new Error('The page has failed, and shows nothing.');
  return { work, frames };
}

const nextFrame = () => new Promise<number>(requestAnimationFrame);
/** A message that the page sends itself while it makes a frame is read when that frame is finished. */
const drawn = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve();
    port2.postMessage('');
  });

Object.assign(globalThis, { measured: { stream } });
