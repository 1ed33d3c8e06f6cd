import type { FunctionComponent } from 'react';
import { notYet } from '../app/features/notYet';

interface OfProject {
  projectPath: string;
}

export const MemorySurface: FunctionComponent<OfProject> = notYet('The memory of the project is');
export const MemoryRail: FunctionComponent<OfProject> = notYet('Notes of what was learnt are');
