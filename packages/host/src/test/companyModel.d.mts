import type { ReceivedRequest, ScriptedAnswer } from './scriptedModel.mjs';

/** Undefined when nobody of the company asks. */
export function answerCompany(body: ReceivedRequest['body']): ScriptedAnswer | undefined;
