import type { OpenProjectTab } from '@brenvik/shared-types';
import type { FunctionComponent } from 'react';
import { notYet } from '../app/features/notYet';

interface HqScreenProps {
  visible: boolean;
  projects: readonly OpenProjectTab[];
  /** Missing inside the workspace. */
  onClose?: () => void;
}

export const HqScreen: FunctionComponent<HqScreenProps> = notYet('The company of agents is');
export const HqRail: FunctionComponent = notYet('The company of agents is');
