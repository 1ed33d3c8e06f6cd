import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { AgentFailure, AgentOrder } from './agentOrder';
import { CANCELLED, failed } from './failures';
import { runAgent } from './runAgent';

export interface TextOrder
  extends Pick<AgentOrder, 'providerId' | 'modelId' | 'access' | 'instructions'> {
  readonly prompt: string;
  readonly parameters?: AgentOrder['parameters'];
  readonly signal?: AbortSignal;
  readonly seconds?: number;
  /** A longer answer is a failure: half a text would be taken for the whole. */
  readonly mostChars?: number;
}
/** The text is as the model wrote it: its first line may be indented. */
export type TextAnswer = { readonly success: true; readonly text: string } | AgentFailure;

/** Lets a model write a text without tools: a title, a summary, a commit message. */
export async function oneShot(order: TextOrder): Promise<TextAnswer> {
  const { prompt, signal, seconds = 60, mostChars = 100_000, parameters = {}, ...model } = order;
  const clock = AbortSignal.timeout(seconds * 1000);
  const tooLong = new AbortController();
  // In an empty folder there are no instructions of a project to be found.
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-text-'));
  try {
    const run = runAgent({
      ...model,
      parameters,
      folder,
      messages: [{ role: 'user', content: prompt }],
      may: { read: false, edit: false, run: 'never', network: false },
      ask: async () => false,
      signal: AbortSignal.any([clock, tooLong.signal, ...(signal ? [signal] : [])]),
    });
    let text = '';
    for (;;) {
      const { done, value } = await run.next();
      if (!done) {
        if (value.kind === 'text') text += value.text;
        if (text.length > mostChars) tooLong.abort();
      } else if (tooLong.signal.aborted) {
        return failed('unknown', 'The model wrote far more than was asked for.');
      } else if (value.success) {
        return text.trim()
          ? { success: true, text }
          : failed('unknown', 'The model wrote nothing.');
      } else {
        if (signal?.aborted) return CANCELLED;
        return clock.aborted ? failed('timeout', `The model took over ${seconds} s.`) : value;
      }
    }
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
