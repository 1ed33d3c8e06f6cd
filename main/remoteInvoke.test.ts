/*
 * Sends three requests through a real router at once: one whose handler answers null, one whose
 * registered channel still comes back as an error that names it, and one that names no channel.
 */
import { HostRouter } from '@brenvik/host-core';
import { expect, test } from 'vitest';
import { runRemoteInvoke } from './remoteInvoke';

test('every relayed request gets one answer', async () => {
  const router = new HostRouter();
  router.register('place:get', () => null);
  router.register('secrets:load', () => ({}));
  const answers = [{ id: 1, channel: 'place:get' }, { id: 2, channel: 'secrets:load' }, { id: 3 }];

  expect(await Promise.all(answers.map((request) => runRemoteInvoke(router, request)))).toEqual([
    { id: 1, type: 'response', result: null },
    { id: 2, type: 'response', error: expect.stringContaining('secrets:load') },
    { id: 3, type: 'response', error: 'A remote request must name a channel' },
  ]);
});
