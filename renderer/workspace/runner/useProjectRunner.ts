import type { ProjectScripts } from '@brenvik/shared-types';
import { useEffect, useEffectEvent, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { showToast } from '../../app/controls/Toasts';
import {
  beginRun,
  getRunnerState,
  setRunnerState,
  subscribeRunner,
  useRunnerState,
} from './runnerStore';

/** The host gives a process 1.5 seconds to end by itself. */
const LONGEST_END_MS = 5000;

/** Asks the host for the state, because this page may have missed the start or the end of a run. */
async function readStatus(projectPath: string): Promise<void> {
  const before = getRunnerState(projectPath);
  const status = await bridge.projectRunner?.status?.(projectPath).catch(() => undefined);
  const now = getRunnerState(projectPath);
  // An event that came meanwhile is newer than the answer.
  const isCurrent = now === before;
  if (status?.running && (isCurrent || now.running)) {
    const { startedAt = null, url = now.url } = status;
    setRunnerState(projectPath, { running: true, exitCode: null, startedAt, url });
  } else if (status && !status.running && isCurrent && now.running) {
    setRunnerState(projectPath, { running: false });
  }
}

function ended(projectPath: string): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!getRunnerState(projectPath).running) finish();
    };
    const stop = subscribeRunner(look);
    const timer = setTimeout(finish, LONGEST_END_MS);
    function finish() {
      clearTimeout(timer);
      stop();
      resolve();
    }
    look();
  });
}

/** The command of one project. Use the project's path as the key of the component. */
export function useProjectRunner(projectPath: string) {
  const state = useRunnerState(projectPath);
  const [command, setCommand] = useState<string | null>(null);
  const [scripts, setScripts] = useState<ProjectScripts | null>(null);

  async function readScripts() {
    const read = await bridge.projectRunner?.getScripts?.(projectPath).catch(() => undefined);
    if (read) setScripts(read);
  }
  const begin = useEffectEvent(() => {
    void readStatus(projectPath);
    void readScripts();
    void bridge.projectRunner
      ?.getConfig?.(projectPath)
      // A command that was chosen meanwhile stays.
      .then(({ command: saved }) => setCommand((chosen) => chosen ?? saved))
      .catch(() => undefined);
  });
  useEffect(() => begin(), []);

  async function saveCommand(text: string | null) {
    const next = text?.trim() || null;
    setCommand(next);
    const saved = await bridge.projectRunner
      ?.setConfig?.({ projectPath, command: text })
      .catch(() => undefined);
    if (saved) setCommand((now) => (now === next ? saved.command : now));
  }

  /** Runs this text, or else the saved command, or else the suggested one. */
  async function run(text?: string) {
    const typed = text?.trim();
    const chosen = typed || command || scripts?.command;
    if (!chosen) return;
    if (typed && typed !== command) void saveCommand(typed);
    beginRun(projectPath);
    const call = bridge.projectRunner?.run?.({ projectPath, command: chosen });
    const answer = await ask(call, 'unknown');
    if (answer.success) return;
    const logs = `[failed to start: ${answer.error}]\n`;
    setRunnerState(projectPath, { running: false, exitCode: 1, logs });
    // Another window may have started it first.
    await readStatus(projectPath);
  }

  /** The command counts as running until the host reports its end. */
  async function stop() {
    setRunnerState(projectPath, { stopped: true });
    const call = bridge.projectRunner?.kill?.(projectPath);
    const answer = await ask(call, 'Brenvik could not stop the command.');
    if (answer.success) {
      await ended(projectPath);
      if (!getRunnerState(projectPath).running) return;
      // A host that was restarted does not report the end.
      await readStatus(projectPath);
    } else {
      showToast({ tone: 'danger', text: answer.error });
    }
    if (getRunnerState(projectPath).running) setRunnerState(projectPath, { stopped: false });
  }

  return { ...state, command, scripts, run, stop, saveCommand, readScripts };
}
