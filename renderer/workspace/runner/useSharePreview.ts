/*
 * Joins one project's share state with the store's actions, bound to its path; the actions come
 * after the spread, so they win over a state field of the same name.
 */
import type { RemoteVisibility } from '@brenvik/shared-types';
import { cancelPublish, publish, setVisibility, unpublish, useShareState } from './shareStore';

/** The public link of one project's running command. */
export const useSharePreview = (projectPath: string) => ({
  ...useShareState(projectPath),
  publish: (port: number, visibility: RemoteVisibility) => publish(projectPath, port, visibility),
  cancelPublish: () => cancelPublish(projectPath),
  unpublish: () => unpublish(projectPath),
  setVisibility: (visibility: RemoteVisibility) => setVisibility(projectPath, visibility),
});
