/*
 * Every request body gets a scripted answer here, never undefined.
 */
import type { ReceivedRequest, ScriptedAnswer } from './scriptedModel.mjs';

export function answerChat(body: ReceivedRequest['body']): ScriptedAnswer;
