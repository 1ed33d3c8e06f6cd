/*
 * Turns a group of named channels into an object of functions that all go through one shell.
 * `createPatterns` closes over that shell. Its `methods` sorts each channel into event, one-way
 * message or request, by `argumentCount` and the tables here, and builds the function with
 * `subscribe`, `send` or `call`. Arguments are fitted to the channel on their way out, and an
 * event's are cut before the callback sees them.
 */
import {
  argumentCount,
  type Call,
  type Events,
  type Messages,
  type Methods,
  type Requests,
  type Send,
  type Subscribe,
  type SyncMessages,
} from '@brenvik/shared-types';
import type { PageShell } from '@brenvik/shell/contract';

/**
 * Drops the events with exactly one argument by mapping their key to `never`, and keeps the count
 * of the others as a literal type. A missing event or a wrong number in `EVENT_ARGUMENTS`
 * therefore does not compile.
 */
type Several = {
  [C in keyof Events as Events[C]['length'] extends 1 ? never : C]: Events[C]['length'];
};

/** Events with another number of arguments than one. */
const EVENT_ARGUMENTS: Readonly<Several> = {
  'agent:output': 2,
  'agent:log': 2,
  'agent:exit': 2,
  'remote:removeTerminalRequested': 2,
  'remote:setActiveTerminalRequested': 2,
  'remote:openFileRequested': 2,
  'remote:setViewRequested': 2,
  'remote:showHosts': 0,
  'assistant:workChanged': 0,
  'assistant:voiceInterrupt': 0,
  'browser:closed': 0,
  'clients:changed': 0,
};
const eventArguments = new Map<string, number>(Object.entries(EVENT_ARGUMENTS));

/** Messages without an answer. */
const ONE_WAY: Readonly<Record<Exclude<keyof Messages, `desktopHost:${string}`>, true>> = {
  'menu:setState': true,
  'browser:bounds': true,
  'providers:chatVisible': true,
  'assistant:actionStarted': true,
  'assistant:actionFailed': true,
  'assistant:voiceAudioIn': true,
  'assistant:voiceText': true,
  'assistant:voiceBargeIn': true,
  'assistant:puckMove': true,
  'assistant:puckDropped': true,
  'assistant:puckResize': true,
  'assistant:puckThrough': true,
  'assistant:terminalTitles': true,
  'assistant:appCommandResult': true,
  'assistant:windowCommandResult': true,
  'assistant:voiceMeter': true,
  'assistant:puckCommand': true,
};
/**
 * `methods` leaves these channels out, so a group that holds one gets no method for it.
 */
const SYNCHRONOUS: Readonly<Record<keyof SyncMessages, true>> = {
  'state:saveSync': true,
  'state:saveProjectSync': true,
  'chat:saveSessionsSync': true,
};
/** Messages that the desktop process passes on to all windows. */
const RELAYED: readonly string[] = ['assistant:voiceMeter', 'assistant:puckCommand'];

/**
 * A key such as `onState` stays as it is, and `state` becomes `onState`. The capital matters:
 * `once` becomes `onOnce`.
 */
const eventMethod = (key: string) =>
  /^on[A-Z]/.test(key) ? key : `on${key.charAt(0).toUpperCase()}${key.slice(1)}`;

export type Patterns = ReturnType<typeof createPatterns>;

/** Builds the methods of the bridge from their channels. */
export function createPatterns(shell: PageShell) {
  /** Exactly as many arguments as the channel has. Others, such as a click event passed by accident, are dropped. */
  function fitting(channel: string, args: readonly unknown[]): unknown[] {
    // With a count of 2, `['a']` becomes `['a', undefined]` and `['a', 'b', 'c']` loses its last.
    // A channel without a known count sends nothing.
    return Array.from({ length: argumentCount(channel) ?? 0 }, (_, index) => args[index]);
  }
  const call = <C extends keyof Requests>(channel: C) =>
    ((...args: unknown[]) => shell.request(channel, fitting(channel, args))) as Call<C>;
  const send = <C extends keyof Messages>(channel: C) =>
    ((...args: unknown[]) => shell.send(channel, fitting(channel, args))) as Send<C>;
  const subscribe = <C extends keyof Events>(channel: C) =>
    ((callback: (...args: unknown[]) => void) => {
      // A count of 0 must survive, which `??` allows and `||` would not.
      const count = eventArguments.get(channel) ?? 1;
      return shell.on(channel, (...args) => callback(...args.slice(0, count)));
    }) as Subscribe<C>;

  /** One method for each channel of the group that a page may use. */
  function methods<Group extends object>(group: Group): Methods<Group> {
    const built: Record<string, unknown> = {};
    for (const [key, channel] of Object.entries(group)) {
      if (typeof channel !== 'string' || channel in SYNCHRONOUS) continue;
      // Only a plain `false` leaves the channel out; a shell without `offers` keeps them all.
      if (shell.offers?.(channel) === false) continue;
      const isEvent = argumentCount(channel) === undefined;
      // A relayed message gets two methods: under the key `voiceMeter`, `onVoiceMeter` listens and
      // `voiceMeter` sends.
      if (isEvent || RELAYED.includes(channel)) {
        built[eventMethod(key)] = subscribe(channel as keyof Events);
      }
      // What is neither listed as one-way nor an event is taken for a request, so a one-way
      // message has to be in the table.
      if (channel in ONE_WAY) built[key] = send(channel as keyof Messages);
      else if (!isEvent) built[key] = call(channel as keyof Requests);
    }
    return built as Methods<Group>;
  }
  return { call, send, subscribe, methods };
}
