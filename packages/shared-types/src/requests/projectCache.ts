/*
 * Declares two requests by project path: one answers with the project's files, the other discards
 * what is cached for them.
 */
import type { ArgumentKinds } from './argumentKinds';
import type { ProjectFile } from './fs';

export interface ProjectCacheRequests {
  'projectCache:getFileTree': (projectPath: string) => readonly ProjectFile[];
  'projectCache:invalidate': (projectPath: string) => void;
}

export const projectCacheArguments: ArgumentKinds<ProjectCacheRequests> = {
  'projectCache:getFileTree': ['text'],
  'projectCache:invalidate': ['text'],
};
