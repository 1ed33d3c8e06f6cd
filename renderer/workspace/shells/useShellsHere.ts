import type { OpenProjectTab } from '@brenvik/shared-types';
import { useEffect, useMemo } from 'react';
import { askingProjects } from '../../app/topbar/askingProjects';
import type { TerminalSession } from '../terminal/shellList';
import { useTerminalSessions } from '../terminal/useTerminalSessions';
import { divideQuestions, useWaitingTerminals } from '../terminal/useWaitingTerminals';
import { focusShell } from './focusShell';
import { useLaidOutShells } from './shellLayouts';
import { useFinishedUnseen } from './useFinishedUnseen';
import { useFollowShells, useShellActions } from './useShellSurface';

interface ShellsHereOptions {
  readonly projectPath: string;
  readonly projects: readonly OpenProjectTab[];
  /** The terminal surface is the one that is shown. */
  readonly isShown: boolean;
  /** Brings the terminal surface to the front. */
  readonly onShow: () => void;
}

/** The shells of the project in front, what they do, and what can be done with them. */
export function useShellsHere({ projectPath, projects, isShown, onShow }: ShellsHereOptions) {
  const shells = useTerminalSessions(projectPath, isShown);
  const actions = useShellActions(projectPath, shells);
  const questions = useQuestionsHere(projectPath, projects, shells.sessions);
  const laidOut = useLaidOutShells(projectPath);
  const finishedUnseen = useFinishedUnseen(shells.activeIds, isShown ? laidOut : []);
  useFollowShells(actions, shells, isShown);

  return {
    shells,
    actions,
    questions,
    finishedUnseen,
    goTo(id: string): void {
      onShow();
      actions.show(id);
      // A pane takes the focus when it is selected, but this one may be selected already.
      focusShell();
    },
    createInFront(folder?: string): void {
      onShow();
      actions.create(folder);
    },
  };
}

/** The questions of this project's shells. Those of other projects are passed on to the lamps of their tabs. */
function useQuestionsHere(
  projectPath: string,
  projects: readonly OpenProjectTab[],
  sessions: readonly TerminalSession[],
) {
  const questions = useWaitingTerminals();
  const { here, elsewhere } = useMemo(() => {
    const others = projects.map(({ path }) => path).filter((path) => path !== projectPath);
    const ownIds = sessions.map(({ id }) => id);
    return divideQuestions(questions, ownIds, others);
  }, [questions, projectPath, projects, sessions]);
  const asking = JSON.stringify(elsewhere);
  useEffect(() => askingProjects.set(JSON.parse(asking)), [asking]);
  return here;
}
