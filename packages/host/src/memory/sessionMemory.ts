import { setTimeout as wait } from 'node:timers/promises';
import { agentName, digestFor } from '@brenvik/memory';
import { messageOf } from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import type { AgentOrder } from '../agents/agentOrder';
import type { HostCore } from '../hostCore';
import { READING_TOOLS, TOOL_SERVER, toolServerCall } from './toolServer';
import { vaultsOf } from './vaults';

interface Session {
  readonly sessionId: string;
  readonly projectPath: string;
  readonly providerId: string;
  /** The user's words. Notes about them come first. */
  readonly request: string;
}

/** The first look at a large vault takes seconds, and the user waits for an answer. */
const PATIENCE_MS = 1500;
const SESSIONS_KEPT = 200;

/** What the agents of a project start from. */
export function createSessionMemory(core: HostCore) {
  const { stateDir } = core;
  /** A conversation keeps what it started from: providers read a changed beginning anew, and charge for it. */
  const given = new Map<string, string>();

  async function remember({ sessionId, projectPath, providerId, request }: Session) {
    const known = given.get(sessionId);
    if (known !== undefined) return known;
    const vaults = vaultsOf(core);
    const vault = await Promise.race([vaults.of(projectPath), wait(PATIENCE_MS, undefined)]);
    const digest = vault && digestFor(vault, request);
    if (!digest) return undefined;
    const agent = agentName(providerId);
    vault.log(digest.slugs.map((noteSlug) => ({ agent, kind: 'injected', noteSlug })));
    vaults.changed(projectPath);
    given.set(sessionId, digest.text);
    const [oldest] = given.keys();
    if (given.size > SESSIONS_KEPT && oldest !== undefined) given.delete(oldest);
    return digest.text;
  }

  return async (session: Session): Promise<Pick<AgentOrder, 'knowledge' | 'toolServers'>> => {
    try {
      if (loadSettings(stateDir).memory?.enabled === false) return {};
      const call = toolServerCall(stateDir);
      const knowledge = await remember(session);
      const env = {
        ...call?.env,
        BRENVIK_MEMORY_PROJECT: session.projectPath,
        BRENVIK_MEMORY_AGENT: agentName(session.providerId),
      };
      return {
        knowledge,
        toolServers: call && [{ name: TOOL_SERVER, readingTools: READING_TOOLS, ...call, env }],
      };
    } catch (error) {
      // The agent can work without it.
      console.error(`[memory] ${messageOf(error)}`);
      return {};
    }
  };
}
