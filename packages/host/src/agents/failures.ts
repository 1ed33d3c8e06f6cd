import type { ChatErrorKind } from '@brenvik/shared-types';
import type { AgentFailure } from './agentOrder';
import type { ProgramEnd } from './program/startProgram';

export const failed = (errorKind: ChatErrorKind, error: string): AgentFailure => ({
  success: false,
  errorKind,
  error,
});
export const CANCELLED = failed('cancelled', 'Stopped.');

/** Why a program ended without the end of its turn. */
export function failureOfProgram(name: string, { how, code, complaint }: ProgramEnd): AgentFailure {
  if (how === 'missing') return failed('cli-missing', `${name} is not installed on this computer.`);
  if (how === 'silent') return failed('timeout', `${name} no longer answered, and was stopped.`);
  if (/unknown (option|argument|variant)|unexpected argument/i.test(complaint)) {
    return failed('cli-outdated', `This version of ${name} is too old. Please update it.`);
  }
  // A signal, or a number above 128, means that something else ended it.
  if (!complaint || code === null || code > 128) {
    return failed('killed', `${name} ended before it had finished.`);
  }
  return failed('unknown', complaint.split('\n').at(-1) ?? complaint);
}
