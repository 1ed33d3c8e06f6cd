import { writeSync } from 'node:fs';
import { saveChatSessions } from '../chatSessions';
import { updateGlobalState } from '../globalState';
import { updateSettings } from '../settings';

/** A separate process that keeps adding to the stored state and prints the id of each chat once it is saved. */
const [stateDir = '', name = '', rounds = '0'] = process.argv.slice(2);
for (let round = 0; round < Number(rounds); round += 1) {
  updateSettings(({ zoomLevel = 0, ...rest }) => ({ ...rest, zoomLevel: zoomLevel + 1 }), stateDir);
  updateGlobalState(
    (state) => ({
      ...state,
      savedProjects: [...state.savedProjects, { path: `/${name}/${round}`, name }],
    }),
    stateDir,
  );
  const session = { id: `${name}-${round}`, messages: [name.repeat(10_000)] };
  const { success } = saveChatSessions('/project', { upsert: [session as never] }, stateDir);
  if (success) writeSync(1, `${session.id}\n`);
}
