import type { PlanStep } from '@brenvik/shared-types';
import { type Message, recordOf } from './program/startProgram';

/** The records of a list, or none for anything else. */
export const listOf = (value: unknown): Message[] =>
  Array.isArray(value) ? value.map(recordOf) : [];
export const numberOf = (value: unknown) => (typeof value === 'number' ? value : 0);

const STATUS: Readonly<Record<string, PlanStep['status']>> = {
  in_progress: 'active',
  inProgress: 'active',
  completed: 'done',
};
/** How far a task is, in the words of the programs. */
export const taskStatus = (status: unknown): PlanStep['status'] =>
  STATUS[String(status)] ?? 'pending';
