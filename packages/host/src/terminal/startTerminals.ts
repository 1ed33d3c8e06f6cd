/*
 * Connects the terminal requests of clients to one Terminals object, which setHostTerminals makes
 * known to the rest of the host as well. Handlers pass on the id of the calling client where the
 * answer depends on who asks, and otherwise look the session up by its id alone. The returned stop
 * undoes all of it.
 */
import { type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { setHostTerminals } from './hostTerminals';
import { workingFolder } from './processes';
import { runCommand } from './runCommand';
import { Terminals } from './terminals';

/**
 * The answer for an unknown terminal. Cursor 0 lets the next read start at the beginning.
 */
const NOTHING = { data: '', cursor: 0 };

export function startTerminals(core: HostCore): Stop {
  const { router } = core;
  const terminals = new Terminals(core);
  setHostTerminals(terminals);
  // The first two entries run only at the stop. The others register at once, while the list is
  // built, and leave behind what undoes them.
  return stopAll([
    () => setHostTerminals(undefined),
    () => terminals.endAll(),
    core.clients.onLeave((clientId) => terminals.forgetClient(clientId)),
    router.register('terminal:list', ({ clientId }, projectPath) =>
      terminals.list(clientId, projectPath),
    ),
    router.register('terminal:create', ({ clientId }, id, cwd, cols, rows) =>
      terminals.create(clientId, id, cwd, cols, rows),
    ),
    router.register('terminal:write', ({ clientId }, id, data) =>
      terminals.write(clientId, id, data),
    ),
    router.register('terminal:resize', ({ clientId }, id, cols, rows) =>
      terminals.resize(clientId, id, cols, rows),
    ),
    router.register('terminal:kill', ({ clientId }, id) => terminals.kill(clientId, id)),
    router.register(
      'terminal:isBusy',
      ({ clientId }, id) => terminals.usedBy(clientId, id)?.watch.isBusy() ?? false,
    ),
    router.register('terminal:program', (_, id) => terminals.get(id)?.watch.program() ?? null),
    router.register('terminal:queryCwd', async (_, id) => {
      const session = terminals.get(id);
      // If the system does not tell the folder of the shell, the one noted in the session has to
      // do. Null means that there is no such terminal.
      return session ? ((await workingFolder(session.pid)) ?? session.info.cwd) : null;
    }),
    router.register('terminal:taskTitles', () => terminals.taskTitles()),
    router.register('terminal:markForTransfer', ({ clientId }, ids) =>
      terminals.markForTransfer(clientId, ids),
    ),
    router.register('terminal:attach', (_, id) => terminals.attach(id)),
    router.register(
      'terminal:readOutput',
      (_, id, since = 0) => terminals.get(id)?.log.readFrom(since) ?? NOTHING,
    ),
    router.register('terminal:executeCommand', (_, cwd, command) => runCommand(cwd, command)),
  ]);
}
