import type { TraceEdit } from '@brenvik/shared-types';
import type { Picture } from '../../desktopServices';
import type { AgentOrder, AgentRights } from '../agentOrder';
import type { Message } from '../program/startProgram';

/** A longer result is cut. */
export const MOST_CHARS = 40_000;

export interface ToolOutcome {
  /** What the model reads. */
  readonly text: string;
  readonly picture?: Picture;
  readonly isError?: true;
  readonly edit?: TraceEdit;
}
/** What it yields is the output of a command while it runs. */
export type ToolRun = AsyncGenerator<string, ToolOutcome, void>;

export interface Tool {
  readonly description: string;
  readonly input: Readonly<Record<string, readonly [type: string, description: string]>>;
  readonly required: readonly string[];
  readonly isOffered: (may: AgentRights) => boolean;
  readonly run: (input: Message, order: AgentOrder, run: string) => ToolRun | Promise<ToolOutcome>;
}

/** The model can act on its message. */
export class ToolError extends Error {}

export function text(input: Message, name: string): string {
  const value = input[name];
  if (typeof value === 'string') return value;
  throw new ToolError(`"${name}" is missing.`);
}

export const positive = (value: unknown, otherwise: number) =>
  Number(value) >= 1 ? Math.floor(Number(value)) : otherwise;
