/*
 * Declares how hosts exchange preview policies, project variables, agent profiles and packed
 * projects. A handoff runs in two halves: "handoff:pack" gives an id, a size and a name, and
 * "handoff:begin" takes that name and size and returns the id for the receiving half. The content
 * then moves in base64 pieces, read and written by offset, before "handoff:unpack" turns it into a
 * project.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';
import type { PortAccessPolicy } from './remote';

/** Requests between hosts and remote clients. Pages do not use them. */
export interface HostsRequests {
  'preview:get': () => PortAccessPolicy;
  'preview:set': (policy: PortAccessPolicy) => PortAccessPolicy;

  /** Only the names of the variables, never their values. */
  'projectEnv:keys': (projectId: string) => readonly string[];
  'projectEnv:set': (projectId: string, values: Readonly<Record<string, string>>) => Result;
  'projectEnv:check': (projectId: string) => { readonly missing: readonly string[] };

  'agentProfile:export': () => Readonly<Record<string, unknown>>;
  'agentProfile:import': (profile: Readonly<Record<string, unknown>>) => Result;

  'handoff:pack': (
    projectId: string,
  ) => Result<{ readonly id: string; readonly bytes: number; readonly name: string }>;
  'handoff:read': (id: string, offset: number) => Result<{ readonly base64: string }>;
  'handoff:begin': (name: string, bytes: number) => Result<{ readonly id: string }>;
  'handoff:write': (id: string, offset: number, base64: string) => Result;
  'handoff:unpack': (id: string) => Result<{ readonly path: string; readonly projectId: string }>;
  'handoff:discard': (id: string) => void;
}

/**
 * A "record" says nothing about the fields inside, so a policy, a profile and a set of variables
 * look alike here.
 */
export const hostsArguments: ArgumentKinds<HostsRequests> = {
  'preview:get': [],
  'preview:set': ['record'],
  'projectEnv:keys': ['text'],
  'projectEnv:set': ['text', 'record'],
  'projectEnv:check': ['text'],
  'agentProfile:export': [],
  'agentProfile:import': ['record'],
  'handoff:pack': ['text'],
  'handoff:read': ['text', 'number'],
  'handoff:begin': ['text', 'number'],
  'handoff:write': ['text', 'number', 'text'],
  'handoff:unpack': ['text'],
  'handoff:discard': ['text'],
};
