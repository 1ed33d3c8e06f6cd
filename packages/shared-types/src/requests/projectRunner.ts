/*
 * Declares how a page finds, starts, watches and stops a project's start command. Each request
 * names the project by path, and no separate run id exists. Starting answers with a Result, while
 * output and exit arrive later as events that repeat the path.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface ProjectScripts {
  /** The suggested start command. */
  readonly command: string | null;
  readonly packageManager?: string;
  readonly scripts: Readonly<Record<string, string>>;
}
/**
 * Only running is certain. Start time and address may be missing even for a running project, for
 * example before any address was printed.
 */
export interface RunnerStatus {
  readonly running: boolean;
  readonly startedAt?: number;
  /** The first local address in the output. */
  readonly url?: string;
}

export interface ProjectRunnerRequests {
  'projectRunner:getScripts': (projectPath: string) => ProjectScripts;
  'projectRunner:run': (options: {
    readonly projectPath: string;
    readonly command: string;
  }) => Result;
  'projectRunner:kill': (projectPath: string) => Result;
  'projectRunner:getConfig': (projectPath: string) => { readonly command: string | null };
  'projectRunner:setConfig': (options: {
    readonly projectPath: string;
    /**
     * Null is a value of its own here and stands for no command. It survives the way to the
     * handler, because givenArguments does not look inside a record.
     */
    readonly command: string | null;
  }) => { readonly command: string | null };
  'projectRunner:status': (projectPath: string) => RunnerStatus;
}
/**
 * Output comes as pieces of text without a promise that a piece ends at a line break, so a reader
 * should join them before splitting into lines.
 */
export interface ProjectRunnerEvents {
  'projectRunner:output': [output: { readonly projectPath: string; readonly data: string }];
  'projectRunner:exit': [
    exit: { readonly projectPath: string; readonly exitCode: number; readonly error?: string },
  ];
}

export const projectRunnerArguments: ArgumentKinds<ProjectRunnerRequests> = {
  'projectRunner:getScripts': ['text'],
  'projectRunner:run': ['record'],
  'projectRunner:kill': ['text'],
  'projectRunner:getConfig': ['text'],
  'projectRunner:setConfig': ['record'],
  'projectRunner:status': ['text'],
};
