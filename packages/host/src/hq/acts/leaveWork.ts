import { setTimeout as wait } from 'node:timers/promises';
import type { CompanyLog } from '../companyLog';
import type { Engine } from '../engine';
import type { RecordName, Records } from '../records';
import { endRuns, openRuns } from '../runs';
import { cleared } from './saveCompany';

const KEPT: ReadonlySet<RecordName> = new Set(['origin', 'lastTicket', 'paused', 'skills']);
const PATIENCE_MS = 60_000;

/**
 * Empties the company. Its unapproved work is then due for tidying, which removes the branches and working trees that it
 * made in the user's projects. Answers false when some of them could not be removed in time.
 */
export async function leaveWork(log: CompanyLog, engine: Engine): Promise<boolean> {
  const { tickets, inbox } = log.office();
  const isWork = (name: RecordName) => name.startsWith('ticket:');
  const gone = log.names('').filter((name) => !KEPT.has(name) && !isWork(name));
  log.write(
    [
      ...endRuns(openRuns(log), 'Interrupted'),
      ...cleared(
        'tickets',
        tickets.map(({ ref }) => ref.id),
      ),
      ...cleared(
        'inbox',
        inbox.map(({ id }) => id),
      ),
    ],
    { ...(Object.fromEntries(gone.map((name) => [name, undefined])) as Records), paused: false },
  );
  const end = Date.now() + PATIENCE_MS;
  const isLeft = () => log.names('ticket:').length > 0 || engine.countRunning() > 0;
  while (isLeft() && Date.now() < end) await wait(20);
  return !isLeft();
}
