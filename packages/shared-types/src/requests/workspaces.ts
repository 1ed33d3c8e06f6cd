import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/** A set of projects that the user opens together. */
export interface WorkspaceSet {
  readonly id: string;
  readonly name: string;
  readonly paths: readonly string[];
}

export interface WorkspacesRequests {
  'workspaces:list': () => readonly WorkspaceSet[];
  'workspaces:save': (workspace: WorkspaceSet) => Result;
  'workspaces:delete': (id: string) => Result;
  'workspaces:update': (id: string, patch: Partial<Omit<WorkspaceSet, 'id'>>) => Result;
}

export const workspacesArguments: ArgumentKinds<WorkspacesRequests> = {
  'workspaces:list': [],
  'workspaces:save': ['record'],
  'workspaces:delete': ['text'],
  'workspaces:update': ['text', 'record'],
};
