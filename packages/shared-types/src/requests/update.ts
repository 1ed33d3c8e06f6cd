/*
 * Describes how a client drives an application update and follows it. The requests take no
 * arguments, and what was found is told by UpdateStatus, which can be asked for or arrives as an
 * event.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface ReleaseNotes {
  readonly version: string;
  readonly notes: string;
}
/**
 * Unlike in ReleaseNotes, the notes may be missing here.
 */
interface OfferedVersion {
  readonly version: string;
  readonly notes?: string;
}
/**
 * Test `status` before reading other fields: `progress` exists only for "downloading" and
 * `version` only for the three states with an offer. The last two fields can accompany every
 * state.
 */
export type UpdateStatus = (
  | { readonly status: 'idle' | 'checking' | 'not-available' }
  | ({ readonly status: 'available' | 'downloaded' } & OfferedVersion)
  | ({ readonly status: 'downloading'; readonly progress: number } & OfferedVersion)
  | { readonly status: 'error'; readonly error: string }
) & {
  /** The release notes of the installed version. */
  readonly whatsNew?: ReleaseNotes;
  /** A page that tells what every version has brought. */
  readonly changelog?: string;
};

export interface UpdateRequests {
  'update:check': () => Result;
  'update:download': () => Result;
  'update:install': () => void;
  'update:getStatus': () => UpdateStatus;
}
export interface UpdateEvents {
  'update:status': [status: UpdateStatus];
}

export const updateArguments: ArgumentKinds<UpdateRequests> = {
  'update:check': [],
  'update:download': [],
  'update:install': [],
  'update:getStatus': [],
};
