/*
 * Holds the channel table, the request types and the run-time argument checks to each other. The
 * first two tests do their work in the type checker, so a run without type checking cannot make
 * them fail on types.
 */
import { expect, expectTypeOf, test } from 'vitest';
import type { Channel } from '../channel-rules';
import {
  checkArguments,
  type Events,
  givenArguments,
  type Messages,
  type Requests,
  type SyncMessages,
} from '.';
import type { ArgumentKinds } from './argumentKinds';

// Each Exclude keeps the names that one side has and the other lacks, so both must come out as
// never.
test('every channel of the table has its types, and no other name has', () => {
  type Typed = keyof Requests | keyof Messages | keyof SyncMessages | keyof Events;
  type Prefix = 'terminal:data:' | 'terminal:exit:';
  expectTypeOf<Exclude<Channel, Typed | Prefix>>().toBeNever();
  expectTypeOf<Exclude<Typed, Channel | `${Prefix}${string}`>>().toBeNever();
});

// The directive is the real check: it becomes an error itself once the wrong kind below it
// compiles.
test('argument kinds that contradict the types do not compile', () => {
  const kinds: ArgumentKinds<{ open: (path: string, depth?: number) => void }> = {
    // @ts-expect-error: a path is a text
    open: ['number', 'number?'],
  };
  expect(kinds).toBeDefined();
});

// Positions in the messages count from 1. The "toString" row makes sure that a name which every
// object inherits is not taken for a request.
test.each([
  ['terminal:create', ['t1', '/garden', 80, 24], undefined],
  ['terminal:create', ['t1', '/garden'], undefined],
  ['terminal:create', ['t1', '/garden', null, null], undefined],
  ['terminal:create', ['t1', '/garden', '80'], 'argument 3 must be a number'],
  ['terminal:resize', ['t1', Number.NaN, 24], 'argument 2 must be a number'],
  ['terminal:write', ['t1'], 'argument 2 must be a text'],
  ['git:add', ['/garden', 'notes.md'], 'argument 2 must be a list'],
  ['place:set', [['/garden']], 'argument 1 must be a record'],
  ['providers:chatVisible', [null], undefined],
  ['terminal:explode', [], 'There is no request "terminal:explode"'],
  ['toString', [], 'There is no request "toString"'],
])('%s with %j: %s', (channel, args, fault) => {
  // An undefined fault skips the matcher, so accepted arguments must give undefined.
  expect(checkArguments(channel, args)).toEqual(fault && expect.stringContaining(fault));
});

// The kind decides: "number?" turns null into undefined, while "text|null" keeps it.
test('a missing argument reaches the handler as undefined, and an intended null as null', () => {
  expect(givenArguments('terminal:create', ['t1', '/garden', null])).toEqual([
    't1',
    '/garden',
    undefined,
  ]);
  expect(givenArguments('state:setOpenProjects', [[], null])).toEqual([[], null]);
});
