import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type {
  ActiveChat,
  Bridge,
  ChatJournalEntry,
  ChatSnapshotTurn,
  ChatStreamEvent,
  ChatTurnRequest,
} from '@brenvik/shared-types';
import { expect } from 'playwright/test';
import { connectChatAgent } from './chatAgent';
import { type AppWindow, type Home, type RunningApp, servicePid, startApp } from './runningApp';
import { signIn } from './test';

export const VICTIMS = ['service', 'desktop', 'page', 'agent', 'commands'] as const;
export type Victim = (typeof VICTIMS)[number];

/** What one page has heard of the turn since it loaded, after what it was told of it then. */
interface Following {
  readonly from: Pick<ChatSnapshotTurn, 'seq' | 'content'>;
  readonly events: ChatStreamEvent[];
}
type PageWindow = typeof globalThis & {
  platform: Bridge;
  isFollowing?: boolean;
  /** What the list of chats shows as working. */
  active: readonly ActiveChat[];
  tellTest(message: string): Promise<void>;
};

/**
 * Adds a line about every 50 ms until it is killed, so a growing beat.log shows a survivor.
 */
const BEAT = 'while :; do date >> beat.log; sleep 0.05; done';
const words = (from: number) => Array.from({ length: 60 }, (_, at) => `${from + at}`).join(' ');

/** About two seconds of talk, edits, and a command that goes on writing. */
function answerSlowly({ messages = [] }: Readonly<Record<string, unknown>>) {
  const list = messages as readonly { readonly role: string }[];
  // The agent's earlier answers in the conversation pick the step: none gives the Write, three
  // give the closing words 500 to 559. With four or more there is no step, and only the delay is
  // returned.
  const done = list.filter(({ role }) => role === 'assistant').length;
  const steps = [
    { text: words(100), tools: [{ name: 'Write', input: { path: 'new.md', content: 'peas\n' } }] },
    { tools: [{ name: 'Bash', input: { command: `(${BEAT}) & sleep 0.3; echo planted` } }] },
    { tools: [{ name: 'Edit', input: { path: 'notes.md', old: 'water', new: 'beans' } }] },
    { text: words(500) },
  ];
  return { delay: 25, ...steps[done] };
}

/** Processes of this home's agents, by the variable that all of them carry. */
function agentProcesses(home: Home): number[] {
  const pids = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  return pids.map(Number).filter((pid) => {
    try {
      const environment = readFileSync(`/proc/${pid}/environ`, 'latin1');
      // Entries in environ end with a NUL; matching it keeps /tmp/a from also finding processes of
      // /tmp/ab.
      return environment.includes(`HOME=${home.folder}\0`) && environment.includes('BRENVIK_RUN=');
    } catch {
      return false; // it has ended, or belongs to somebody else
    }
  });
}

function kill(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It ended by itself.
  }
}

/** An app whose turns can be killed, one after the other. */
export async function startKilling(home: Home) {
  const project = join(home.folder, 'garden');
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], {
      cwd: project,
      encoding: 'utf8',
    });
  mkdirSync(project);
  writeFileSync(join(project, 'notes.md'), 'water\n');
  writeFileSync(join(project, 'old.md'), 'old\n');
  git('init', '-q');
  git('add', '-A');
  git('commit', '-qm', 'Begin');

  const programs = join(home.folder, 'bin');
  const agent = fileURLToPath(new URL('slowAgent.mjs', import.meta.url));
  mkdirSync(programs);
  // With exec, Node takes the place of the shell, so killing this pid hits the agent itself.
  writeFileSync(join(programs, 'claude'), `#!/bin/sh\nexec "${process.execPath}" "${agent}"\n`);
  chmodSync(join(programs, 'claude'), 0o755);
  // The startup files of a login shell would set another search path.
  Object.assign(home.env, { SHELL: '/bin/false', PATH: `${programs}:${process.env.PATH}` });

  // The model is connected and the environment changed before the start, because the app gets
  // home.env when it is spawned.
  const model = await connectChatAgent(home.env.BRENVIK_STATE_DIR ?? '', answerSlowly);
  let running: RunningApp = await startApp(home, project);
  let window: AppWindow = await running.window();
  await signIn(window);
  let followings: Following[] = [];

  /** Follows the turns of the chat from now on, as a page does that has just loaded. */
  async function follow(): Promise<void> {
    const following: Following = { from: { seq: 0, content: '' }, events: [] };
    followings.push(following);
    await window.page
      .exposeFunction('tellTest', (message: string) => {
        // Looks up the newest entry at each call, since the function stays exposed across reloads
        // while followings come and go.
        followings.at(-1)?.events.push(JSON.parse(message));
      })
      .catch(() => {}); // a page that was loaded again still has it
    const turn = await window.app.evaluate(async () => {
      const page = globalThis as unknown as PageWindow;
      const { providers } = page.platform;
      // The delay leaves each question open for 100 ms, so that a kill can fall into that time.
      const allow = (requestId: string, questionId: string) =>
        setTimeout(() => providers.answerChatPermission(requestId, questionId, true), 100);
      // The flag lives in the page and goes with a reload, so each loaded page gets its listeners
      // once.
      if (!page.isFollowing) {
        page.active = [];
        providers.onActiveChatsChanged?.((active) => {
          page.active = active;
        });
        providers.onChatEvent((event) => {
          void page.tellTest(JSON.stringify(event));
          if (event.kind === 'permission') allow(event.requestId, event.questionId);
        });
      }
      page.isFollowing = true;
      // The snapshot is asked for after the listeners are set, so that events arriving in between
      // are heard.
      const turns = (await providers.chatSnapshot?.('chat')) ?? [];
      const live = turns.find(({ settledAt }) => settledAt === undefined);
      for (const { questionId } of live?.permissions ?? [])
        allow(live?.requestId ?? '', questionId);
      return live ?? turns.at(-1);
    });
    if (turn) Object.assign(following.from, { seq: turn.seq, content: turn.content });
  }
  type Providers = Required<Bridge['providers']>;
  /** Asks the host through the page. */
  function ask<Name extends keyof Providers>(name: Name, ...args: Parameters<Providers[Name]>) {
    return window.app.evaluate(
      ([method, given]) => {
        const { providers } = (globalThis as unknown as PageWindow).platform;
        return (providers[method] as (...all: unknown[]) => unknown)(...given);
      },
      [name, args as unknown[]] as const,
    ) as Promise<Awaited<ReturnType<Providers[Name]>>>;
  }

  async function strike(victim: Victim): Promise<void> {
    if (victim === 'service') kill(servicePid(home));
    if (victim === 'agent' || victim === 'commands')
      for (const pid of agentProcesses(home)) kill(pid);
    if (victim === 'desktop') {
      await running.kill();
      running = await startApp(home);
    }
    if (victim === 'page') {
      const before = await window.app.evaluate(() => {
        // The reload waits for a timer so that this call can return before its page is gone.
        setTimeout(() => location.reload());
        return performance.timeOrigin;
      });
      // A new document has a later time origin. While the page is between two documents the
      // question can fail, which counts as no change yet.
      await expect.poll(async () => timeOrigin().catch(() => before)).toBeGreaterThan(before);
    }
    if (victim === 'desktop' || victim === 'page') {
      window = await running.window();
      await window.app.waitForFunction(() => 'platform' in globalThis);
      await follow();
    }
  }
  const timeOrigin = () => window.app.evaluate(() => performance.timeOrigin);

  /** Kills the victim after that time in a turn, and answers what is left of the turn. */
  async function killDuringTurn(
    victim: Victim,
    afterMs: number,
    mode: 'ask-before-change' | 'allow-session',
  ) {
    // Replaced, not emptied, so that a result handed out for an earlier turn keeps its own list.
    followings = [];
    await follow();
    const request: ChatTurnRequest = {
      ...{ requestId: crypto.randomUUID(), sessionId: 'chat', cwd: project, projectPath: project },
      ...(victim === 'agent'
        ? { providerId: 'anthropic', modelId: 'opus' }
        : { providerId: 'local', modelId: 'loopback' }),
      ...{
        permissionMode: mode,
        contextPaths: [],
        messages: [{ role: 'user', content: 'Plant.' }],
      },
    };
    await window.app.evaluate((asked) => {
      const { platform } = globalThis as unknown as PageWindow;
      // Not awaited, as the strike must come while the turn runs; the strike may make this call
      // fail.
      void platform.providers.chat(asked).catch(() => {});
    }, request);
    await pause(afterMs);
    await strike(victim);

    // A call that was under way when the service died is refused.
    const active = () => ask('activeChats').catch(() => undefined);
    // A refusal gives undefined, which is not an empty list, so polling goes on until the host
    // answers again.
    await expect.poll(active, { timeout: 30_000 }).toEqual([]);
    const entries: readonly ChatJournalEntry[] = await ask('chatJournal', 'chat');
    const shown = () => window.app.evaluate(() => (globalThis as unknown as PageWindow).active);
    // The page learns of the end by an event, which may come later than the host's own answer.
    await expect.poll(shown).toEqual([]);
    return { request, entries, followings };
  }
  return {
    project,
    git,
    killDuringTurn,
    ask,
    agentProcesses: () => agentProcesses(home),
    async quit() {
      await running.quit();
      model.close();
    },
  };
}
