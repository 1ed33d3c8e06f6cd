import type { FunctionComponent } from 'react';
import { notYet } from '../app/features/notYet';

interface SubagentPanelProps {
  callId: string;
  worktreePath: string;
}

export const SubagentPanel: FunctionComponent<SubagentPanelProps> = notYet(
  'The work of delegated agents is',
);
