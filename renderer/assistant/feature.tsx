import type { FunctionComponent } from 'react';
import { notYet } from '../app/features/notYet';

interface AssistantPanelProps {
  projectPath: string;
  onClose: () => void;
}

export const AssistantPanel: FunctionComponent<AssistantPanelProps> = notYet('The assistant is');
/** The assistant's small window. */
export const VoicePuck: FunctionComponent = notYet('The voice assistant is');
