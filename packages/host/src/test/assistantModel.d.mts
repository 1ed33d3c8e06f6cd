/*
 * Gives TypeScript callers the signature of the JavaScript module beside it.
 */
import type { ScriptedAnswer } from './scriptedModel.mjs';

export function answerAssistant(
  system: string,
  request: string,
  told: string,
  done: number,
): ScriptedAnswer | undefined;
