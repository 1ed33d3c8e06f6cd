import type { ArgumentKinds } from './argumentKinds';

/** The projects with which the user worked last. All clients of a host share this. */
export interface WorkspacePlace {
  readonly openProjectPaths: readonly string[];
  readonly activeProjectPath: string | null;
  /** The kind of client that saved it. */
  readonly by: 'desktop' | 'web';
}

export interface PlaceRequests {
  'place:get': () => WorkspacePlace | null;
  'place:set': (place: WorkspacePlace) => void;
}
export interface PlaceEvents {
  'place:changed': [place: WorkspacePlace];
}

export const placeArguments: ArgumentKinds<PlaceRequests> = {
  'place:get': [],
  'place:set': ['record'],
};
