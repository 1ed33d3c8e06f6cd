/*
 * Declares the channels that start and stop agent runs and look for installed programs, the events
 * that report on a run, and the argument kinds for checking requests at run time.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface AgentRun {
  readonly id: string;
  readonly command: string;
  readonly args?: readonly string[];
  readonly cwd: string;
  readonly prompt?: string;
}

export interface AgentRequests {
  'agent:start': (config: AgentRun) => Result<{ readonly id: string }>;
  'agent:stop': (id: string) => Result;
  /** Which of these programs are installed. */
  'agent:checkCommands': (commands: readonly string[]) => Readonly<Record<string, boolean>>;
}
/**
 * Each tuple begins with the run's id, so a listener that hears several runs can tell them apart.
 */
export interface AgentEvents {
  'agent:output': [id: string, data: string];
  'agent:log': [id: string, entry: unknown];
  'agent:exit': [id: string, code: number | null];
  'agent:heartbeat': [id: string];
}

export const agentArguments: ArgumentKinds<AgentRequests> = {
  'agent:start': ['record'],
  'agent:stop': ['text'],
  'agent:checkCommands': ['list'],
};
