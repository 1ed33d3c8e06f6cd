import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/** A project with its id, for clients that do not use paths. */
export interface KnownProject {
  readonly id: string;
  readonly name: string;
  readonly path: string;
}

export interface ProjectsRequests {
  'projects:list': () => readonly KnownProject[];
  'projects:clone': (input: {
    readonly url: string;
  }) => Result<{ readonly path: string; readonly projectId: string }>;
  /** The id of the project in a folder. A new project is registered. */
  'projects:resolve': (projectPath: string) => string;
  'projects:pathFor': (projectId: string) => string | null;
}

export const projectsArguments: ArgumentKinds<ProjectsRequests> = {
  'projects:list': [],
  'projects:clone': ['record'],
  'projects:resolve': ['text'],
  'projects:pathFor': ['text'],
};
