import type { ArgumentKinds } from './argumentKinds';

/** Where the user left off, shared by every client of a host. */
export interface WorkspacePlace {
  readonly openProjectPaths: readonly string[];
  readonly activeProjectPath: string | null;
  /** The kind of client that wrote it. */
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
