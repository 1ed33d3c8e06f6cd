/*
 * Checks unknown values against tables that describe the form of an agent, a company or a new
 * ticket. The tables are plain data built from smaller ones, and a mapped type ties most of them
 * to the shared types. One recursive walk goes through table and value side by side and carries a
 * dotted path along, which becomes the answer at the first mismatch. Undefined means that the
 * value fits; fields that no table lists pass unnoticed.
 */
import type {
  AgentModelRef,
  AgentRequirements,
  HqCompany,
  NewTicket,
  ProjectGrant,
  StaffAgent,
  StandingDuty,
  TicketProcess,
} from '@brenvik/shared-types';

/** A list has one entry, which stands for all of them. */
type Shape = 'text' | 'number' | 'flag' | 'any' | readonly [Shape] | Fields;
/** A field whose name ends with "?" may be missing. */
type Fields = { readonly [field: string]: Shape };
/**
 * Makes a table name every field of its shared type, with "?" on those that may be undefined.
 * Leaving one out is a type error, but whether its Shape suits the field is not compared.
 */
type FieldsOf<Value> = {
  readonly [Name in keyof Value & string as undefined extends Value[Name]
    ? `${Name}?`
    : Name]: Shape;
};

const model: FieldsOf<AgentModelRef> = { provider: 'text', model: 'text' };
const requires: FieldsOf<AgentRequirements> = {
  ...{ 'tools?': 'flag', 'write?': 'flag', 'bash?': 'flag' },
  ...{ 'mcp?': ['text'], 'minContext?': 'number' },
};
/**
 * Typed as plain Fields, so the compiler doesn't hold these names against a shared type.
 */
const trigger: Fields = {
  ...{ kind: 'text', 'spec?': 'text', 'task?': 'text', 'match?': 'text', 'event?': 'text' },
  ...{ 'glob?': 'text', 'from?': 'text' },
};
const duty: FieldsOf<StandingDuty> = {
  ...{ id: 'text', kind: 'text', when: 'text', on: 'flag', 'brief?': 'text', 'who?': ['text'] },
};
const steps: FieldsOf<TicketProcess> = { triage: 'flag', reviewers: 'number', qa: 'flag' };
const grant: FieldsOf<ProjectGrant> = {
  ...{ projectId: 'text', name: 'text', 'kind?': 'text', 'path?': 'text', 'purpose?': 'text' },
  ...{ 'web?': 'flag', 'folders?': [{ path: 'text', write: 'flag' }], scope: 'text' },
  ...{ team: ['text'], budgetUsdPerDay: 'number', branches: ['text'], grantedAt: 'number' },
  ...{ 'process?': steps, 'duties?': [duty], 'spareDesks?': 'number', 'extraDesks?': 'number' },
  ...{ 'allowPartialSandbox?': 'flag', 'installs?': 'flag' },
};

const agent: FieldsOf<StaffAgent> = {
  ...{ id: 'text', name: 'text', role: 'text', position: 'text', department: 'text' },
  ...{ description: 'text', 'specialties?': ['text'], 'focus?': 'text', 'stack?': 'text' },
  ...{ 'template?': 'text', 'skill?': 'text', 'reviews?': 'flag', 'skills?': ['text'] },
  ...{ hue: 'number', 'appearance?': { character: 'text' }, model, 'fallbacks?': [model] },
  ...{ prompt: 'text', tools: ['text'], 'mcp?': ['text'], mode: 'text', memory: 'text', requires },
  ...{ budget: { 'perRunUsd?': 'number' }, triggers: [trigger], 'homeProject?': 'text' },
  ...{ 'knowledge?': 'text', 'maps?': 'any', 'lessons?': ['text'] },
};
const company: FieldsOf<HqCompany> = {
  ...{ 'rev?': 'number', name: 'text', departments: [{ id: 'text', name: 'text' }] },
  ...{ grants: [grant], connections: ['any'], 'pool?': { 'quickModel?': model } },
  ...{ 'dailyBudgetUsd?': 'number', 'autonomy?': 'any' },
};
const ticket: FieldsOf<NewTicket> = {
  ...{ projectId: 'text', title: 'text', description: 'text', 'urgent?': 'flag' },
  ...{ 'prefer?': ['text'], 'picked?': { 'reviewer?': 'text', 'tester?': 'text' } },
  ...{ 'typed?': 'text', 'direct?': 'text', 'context?': 'text' },
};
const SHAPES = { agent, company, ticket };

/**
 * Names the first field whose form is wrong. These records are stored, and everything in the company reads
 * them, so a broken one would stop all work, also after the next start.
 */
export function misfitIn(kind: keyof typeof SHAPES, sent: unknown): string | undefined {
  // The path starts with the kind: an agent whose budget is { perRunUsd: '5' } yields
  // "agent.budget.perRunUsd".
  const name = misfit(SHAPES[kind], sent, kind);
  return name && `"${name}" has a form that cannot be used.`;
}

function misfit(shape: Shape, value: unknown, name: string): string | undefined {
  if (shape === 'any') return undefined;
  if (shape === 'text') return typeof value === 'string' ? undefined : name;
  // Refuses NaN and the infinities as well as numeric strings. Negative numbers and fractions
  // pass.
  if (shape === 'number') return Number.isFinite(value) ? undefined : name;
  if (shape === 'flag') return typeof value === 'boolean' ? undefined : name;
  // Must come before the object check, because a list shape would otherwise be walked as fields
  // named "0". An empty list fits.
  if (isList(shape)) {
    if (!Array.isArray(value)) return name;
    return value.map((item, index) => misfit(shape[0], item, `${name}.${index}`)).find(Boolean);
  }
  // Null needs its own test, since typeof null is 'object'.
  if (typeof value !== 'object' || value === null) return name;
  return Object.entries(shape)
    .map(([key, inner]) => {
      const field = key.replace('?', '');
      const found = (value as Readonly<Record<string, unknown>>)[field];
      // Stripping the "?" changes the key only for optional fields, so 'brief?' against 'brief'
      // marks one. Null is not left out: it goes on to the inner shape and fails there, unless
      // that is 'any'.
      const isLeftOut = found === undefined && field !== key;
      return isLeftOut ? undefined : misfit(inner, found, `${name}.${field}`);
    })
    .find(Boolean);
}
const isList = (shape: Shape): shape is readonly [Shape] => Array.isArray(shape);
