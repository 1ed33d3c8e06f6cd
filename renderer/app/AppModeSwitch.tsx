import { setAppMode, useAppMode } from './appMode';
import { Segmented } from './controls/Segmented';

/** One's own projects, or the company of agents. */
export const AppModeSwitch = () => (
  <Segmented
    tabs
    label="Mode"
    value={useAppMode()}
    onChange={setAppMode}
    options={[
      { value: 'editor', label: 'Editor' },
      { value: 'agents', label: 'Agents' },
    ]}
  />
);
