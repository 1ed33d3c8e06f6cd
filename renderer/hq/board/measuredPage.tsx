import type { TicketStage } from '@brenvik/shared-types';
import { createRoot } from 'react-dom/client';
import '../../app/look/index.css';
import { ThemeProvider } from '../../app/theme';
import { useReplayClock } from '../store/useHq';
import { type ExampleCompany, startExampleCompany } from '../testing/exampleCompany';
import { BoardStage } from './BoardStage';

/** The board of a large company. The host answers at once here, so what is measured is the work of the page alone. */
function Board() {
  useReplayClock(true);
  return <BoardStage />;
}

const nextFrame = () => new Promise<number>(requestAnimationFrame);

let example: ExampleCompany | undefined;
let end = () => {};

/** Tells how long it took until the cards were on the screen. */
async function show(tickets: number): Promise<number> {
  end();
  document.body.innerHTML = '<main></main>';
  const main = document.querySelector('main');
  if (!main) return Number.NaN;
  example = await startExampleCompany({ extraTickets: tickets });
  await new Promise((resolve) => setTimeout(resolve, 300));

  const start = performance.now();
  const root = createRoot(main);
  end = () => root.unmount();
  root.render(
    <ThemeProvider>
      <Board />
    </ThemeProvider>,
  );
  while (!document.querySelector('[data-ticket]')) await nextFrame();
  // After the frame in which they are drawn.
  await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
  return performance.now() - start;
}

const STAGES: readonly TicketStage[] = ['in-progress', 'in-review', 'in-qa', 'changes-requested'];

/** As when everyone is at work: each tenth event moves a ticket to another column. */
const EVENTS_PER_MOVE = 10;

/** Lets that many events happen in a second. Tells how long each frame took. */
async function follow(eventsPerSecond: number, seconds: number): Promise<readonly number[]> {
  const { getHqState } = await import('../store/hqState');
  const { office, roster } = getHqState();
  const frames: number[] = [];
  const start = performance.now();
  let sent = 0;
  let last = await nextFrame();
  while (last - start < seconds * 1000) {
    const due = Math.floor(((performance.now() - start) / 1000) * eventsPerSecond);
    for (; sent < due; sent += 1) {
      const ticket = office.tickets[(sent * 37) % office.tickets.length];
      const agent = roster[sent % roster.length];
      if (!ticket || !agent) continue;
      example?.happen(
        sent % EVENTS_PER_MOVE === 0
          ? {
              kind: 'ticket.moved',
              ticketId: ticket.ref.id,
              stage: STAGES[(sent / EVENTS_PER_MOVE) % STAGES.length] ?? 'ready',
              actor: agent.id,
            }
          : {
              kind: 'run.phase',
              agentId: agent.id,
              phase: 'editing',
              detail: `src/tides${sent}.ts`,
            },
      );
    }
    const now = await nextFrame();
    frames.push(now - last);
    last = now;
  }
  return frames;
}

Object.assign(globalThis, { measured: { show, follow } });
