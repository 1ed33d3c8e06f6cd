import type { Bridge } from '@brenvik/shared-types';
import type { Stop } from '@brenvik/shared-types/stop';

type Methods<Namespace extends keyof Bridge> = keyof Bridge[Namespace] & string;
/** "settings.getSettings", "menu.onAction", "lsp.ts.request". */
type BridgeMethod =
  | {
      [Namespace in keyof Bridge]: `${Namespace}.${Methods<Namespace>}`;
    }[keyof Bridge]
  | `${(typeof NESTED)[number]}.${string}`;

const NESTED = ['lsp.ts', 'lsp.volar', 'lsp.status'] as const;

/** By method: the value it answers, or a function that gets the arguments. `null` for a namespace: it is missing. */
export type FakeAnswers = Partial<Record<BridgeMethod, unknown>> & {
  readonly [Namespace in keyof Bridge]?: null;
};

/** Answered at once, not by a promise. */
const LOCAL: Readonly<Partial<Record<BridgeMethod, unknown>>> = {
  'app.getPlatform': 'linux',
  'zoom.getLevel': 0,
  'zoom.getFactor': 1,
  'zoom.setLevel': undefined,
  'menu.setState': undefined,
  'fs.getPathForFile': '',
  'state.saveSync': true,
  'state.saveProjectSync': true,
  'state.saveChatSessionsSync': true,
};

/** Listeners outlive a fake: the stores of a page subscribe only once. */
const listeners = new Map<string, Set<(...args: unknown[]) => void>>();

export interface FakeBridge {
  /** All calls in order, as "settings.updatePreferences" and their arguments. */
  readonly calls: readonly (readonly [method: BridgeMethod, ...args: unknown[]])[];
  readonly callsOf: (method: BridgeMethod) => readonly (readonly unknown[])[];
  /** Changes what a method answers from now on. */
  readonly answer: (method: BridgeMethod, answer: unknown) => void;
  /** Sends an event to whoever subscribed: `emit('settings.onChanged', settings)`. */
  readonly emit: (subscription: BridgeMethod, ...args: unknown[]) => void;
}

/** Stands where the desktop's bridge stands. What was given no answer answers nothing. */
export function installFakeBridge(answers: FakeAnswers = {}): FakeBridge {
  const calls: [BridgeMethod, ...unknown[]][] = [];
  const known = new Map<string, unknown>(Object.entries({ ...LOCAL, ...answers }));

  function subscribe(name: string, args: unknown[]): Stop {
    // Terminals name the one they listen to first.
    const key = [name, ...args.slice(0, -1)].join(' ');
    const all = listeners.get(key) ?? new Set();
    const listener = args.at(-1) as () => void;
    listeners.set(key, all.add(listener));
    return () => all.delete(listener);
  }
  function method(name: BridgeMethod) {
    if (/\.on[A-Z]/.test(name)) return (...args: unknown[]) => subscribe(name, args);
    return (...args: unknown[]) => {
      calls.push([name, ...args]);
      const answer = known.get(name);
      const value = typeof answer === 'function' ? answer(...args) : answer;
      return name in LOCAL ? value : Promise.resolve(value);
    };
  }
  function namespace(name: string): object | undefined {
    if (known.get(name) === null) return undefined;
    const member = (key: string) =>
      (NESTED as readonly string[]).includes(key) ? namespace(key) : method(key as BridgeMethod);
    return new Proxy({}, { get: (_none, key) => member(`${name}.${String(key)}`) });
  }

  globalThis.platform = new Proxy({} as Bridge, { get: (_none, name) => namespace(String(name)) });
  globalThis.bridge = globalThis.platform;
  return {
    calls,
    callsOf: (name) => calls.filter(([called]) => called === name).map(([, ...args]) => args),
    answer: (name, value) => known.set(name, value),
    emit: (name, ...args) => {
      // Who subscribes because of this event does not hear it.
      for (const listener of [...(listeners.get(name) ?? [])]) listener(...args);
    },
  };
}
