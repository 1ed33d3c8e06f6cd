import type { OpenProjectTab } from '@brenvik/shared-types';
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { FunctionComponent } from 'react';
import type { Feature } from '../app/features/feature';
import { notYet } from '../app/features/notYet';

interface HqScreenProps {
  visible: boolean;
  projects: readonly OpenProjectTab[];
  /** Missing inside the workspace. */
  onClose?: () => void;
}

/** Inside the workspace, or alone while no project is open. */
export const HqScreen: FunctionComponent<HqScreenProps> = notYet('The company of agents is');

export default {
  surfaces: [
    {
      id: 'agents',
      title: 'Agents',
      icon: 'people',
      keys: DEFAULT_SHORTCUTS['view.agents'],
      order: 4,
      chosenIn: 'mode switch',
      sidebar: notYet('The company of agents is'),
      main: HqScreen,
    },
  ],
} satisfies Feature;
