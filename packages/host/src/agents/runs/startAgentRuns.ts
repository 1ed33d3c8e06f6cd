import {
  type AgentRun,
  done,
  failure,
  fieldsOf,
  IPC,
  type Result,
  type Stop,
  stopAll,
  textOf,
} from '@brenvik/shared-types';
import type { HostCore } from '../../hostCore';
import { createMining } from '../../memory/mineWork';
import { recordFeedEvent } from '../../recordFeedEvent';
import { findCommand } from '../program/findProgram';
import { type RunningAgent, startAgentRun } from './agentRun';

const PREVIEW_CHARS = 400;
/** Shorter runs seldom teach anything. */
const LONG_RUN_MS = 60_000;
const NAME = /^[\w.-]{1,100}$/;

interface KnownRun {
  readonly name: string;
  readonly startedAt: number;
  /** Missing until the program runs. */
  agent?: RunningAgent;
}
const runs = new Map<string, KnownRun>();

/** The programs that pages have started, for everyone who asks whether the service is at work. */
export const listAgentRuns = () =>
  [...runs].map(([id, { name, startedAt }]) => ({ id, name, startedAt }));

const isInstalled = async (name: string) =>
  NAME.test(name) && (await findCommand(name)) !== undefined;

/** Runs the programs of agents for pages, which follow them by their ids. They go on without any page. */
export function startAgentRuns(core: HostCore): Stop {
  const { router, events } = core;
  const mining = createMining(core);

  async function start(order: AgentRun): Promise<Result<{ readonly id: string }>> {
    const { id, command, cwd } = order;
    if (!textOf(id) || !textOf(command)?.trim() || !textOf(cwd))
      return failure('An agent needs an id, a program and a folder.');
    if (runs.has(id)) return failure('This agent is running already.');
    const startedAt = Date.now();
    const known: KnownRun = { name: command, startedAt };
    runs.set(id, known);
    const feed = { terminalId: id, cwd, command };
    let reply = '';
    const started = await startAgentRun(order, {
      output: (text) => events.emit(IPC.agent.output, id, text),
      log(entry) {
        events.emit(IPC.agent.log, id, entry);
        const { type, result } = fieldsOf(entry);
        if (type === 'result') reply = textOf(result) ?? reply;
        const preview = type === 'result' && textOf(result)?.slice(-PREVIEW_CHARS);
        if (preview) recordFeedEvent(core, { kind: 'agent-replied', ...feed, preview });
      },
      heartbeat: () => events.emit(IPC.agent.heartbeat, id),
      exit(code) {
        runs.delete(id);
        events.emit(IPC.agent.exit, id, code);
        const durationMs = Date.now() - startedAt;
        recordFeedEvent(core, { kind: 'agent-finished', ...feed, durationMs });
        if (durationMs >= LONG_RUN_MS && reply) {
          const words = { request: order.prompt ?? '', reply };
          mining.add({ source: 'agents', projectPath: cwd, agent: command, ...words });
        }
      },
    });
    if (started.success) known.agent = started.run;
    else runs.delete(id);
    return started.success ? { success: true, id } : started;
  }

  return stopAll([
    mining.stop,
    () => {
      for (const { agent } of runs.values()) agent?.stop();
    },
    router.register(IPC.agent.start, (_, order) => start(order)),
    router.register(IPC.agent.stop, async (_, id) => {
      const agent = runs.get(id)?.agent;
      if (!agent) return failure('This agent is not running.');
      agent.stop();
      await agent.ended;
      return done;
    }),
    router.register(IPC.agent.checkCommands, async (_, commands) => {
      const names = commands.filter((name) => typeof name === 'string');
      const found = await Promise.all(names.map(isInstalled));
      return Object.fromEntries(names.map((name, index) => [name, found[index] ?? false]));
    }),
  ]);
}
