/*
 * Turns a request of unknown shape into a call on the host router, and the outcome into a response
 * that carries the request's id.
 */
import { type HostRouter, remoteContext } from '@brenvik/host-core';
import { messageOf } from '@brenvik/shared-types';

export interface RemoteRequest {
  readonly id?: unknown;
  readonly channel?: unknown;
  readonly args?: unknown;
  readonly from?: unknown;
  readonly guest?: unknown;
}

/** Answers one relayed request; a failure is an answer too. */
export async function runRemoteInvoke(router: HostRouter, request: RemoteRequest) {
  const { id, channel, args, from, guest } = request;
  const answer = { id, type: 'response' } as const;
  if (typeof channel !== 'string' || channel === '') {
    return { ...answer, error: 'A remote request must name a channel' };
  }
  try {
    const list = Array.isArray(args) ? args : [];
    // The await has to stay inside the try: without it a rejected call would bypass the catch and
    // reject towards the caller.
    return { ...answer, result: await router.invoke(remoteContext(from, guest), channel, list) };
  } catch (error) {
    return { ...answer, error: messageOf(error) };
  }
}
