import { stat } from 'node:fs/promises';
import { messageOf } from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import { ACP_PROGRAMS } from './acp/acpPrograms';
import { runAcp } from './acp/runAcp';
import type { AgentAdapter, AgentEnd, AgentOrder, AgentRun } from './agentOrder';
import { runClaude } from './claude/runClaude';
import { runCodex } from './codex/runCodex';
import { CANCELLED, failed } from './failures';
import { hideKey, withoutKey } from './hideKey';
import type { HostTool } from './hostTool';
import { runOwnLoop } from './ownLoop/runOwnLoop';

const ADAPTERS: Readonly<Record<string, AgentAdapter>> = {
  anthropic: runClaude,
  zai: runClaude,
  openai: runCodex,
  ...Object.fromEntries(Object.keys(ACP_PROGRAMS).map((id) => [id, runAcp])),
};

/** The protocol is loaded with its first use, so that the service starts quickly. */
async function serve(tools: readonly HostTool[]) {
  const { serveTools } = await import('./hostTools/serveTools');
  return serveTools(tools);
}

/** Does one piece of work. Every started step of it also ends, and when it has ended, no process of it is left. */
export async function* runAgent(order: AgentOrder): AgentRun {
  const { providerId, folder, signal, access } = order;
  const adapter = ADAPTERS[providerId] ?? (access?.url ? runOwnLoop : undefined);
  if (!adapter) return failed('invalid-input', `No agent works for "${providerId}" yet.`);
  const info = await stat(folder).catch(() => undefined);
  if (!info?.isDirectory()) {
    return failed('worktree-unavailable', `The folder "${folder}" does not exist.`);
  }
  if (signal.aborted) return CANCELLED;

  const open = new Set<string>();
  const key = hideKey(access?.apiKey);
  let end: AgentEnd;
  // Programs reach our tools from outside.
  const served =
    order.tools?.length && adapter !== runOwnLoop ? await serve(order.tools) : undefined;
  const toolServers = [...(order.toolServers ?? []), ...(served ? [served.server] : [])];
  const run = adapter({ ...order, toolServers });
  try {
    for (;;) {
      const { done, value } = await run.next();
      if (done) {
        end = value;
        break;
      }
      if (value.kind === 'activity' && value.callId) {
        if (value.phase === 'tool-start') open.add(value.callId);
        if (value.phase === 'tool-end') open.delete(value.callId);
      }
      yield* key.pass(value);
    }
  } catch (error) {
    end = failed('unknown', messageOf(error));
  } finally {
    // The reader of the events may have left early.
    await run.return(CANCELLED);
    await served?.close();
  }
  yield* key.flush();
  for (const callId of open) {
    yield { kind: 'activity', phase: 'tool-end', callId, ...(!end.success && { isError: true }) };
  }
  return end.success ? end : withoutKey({ ...end, error: scrub(end.error).text }, access?.apiKey);
}
