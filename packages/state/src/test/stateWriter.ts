import { saveChatSessions } from '../chatSessions';
import { updateGlobalState } from '../globalState';
import { updateSettings } from '../settings';

/** A process of its own that writes the state again and again, each time adding to what it finds. */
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
  saveChatSessions('/project', { upsert: [session as never], remove: [] }, stateDir);
}
