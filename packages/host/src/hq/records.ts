import type { CustomSkill, HqCompany, InboxIdea, StaffAgent } from '@brenvik/shared-types';
import type { Tries } from './engine';
import type { Errand } from './errands/errands';
import type { MonthUsage } from './pool';
import type { Exchange } from './questions';
import type { Offer } from './staffing/offer';
import type { TicketFile } from './ticketFile';

/** What the company stores besides its log, by name. */
export interface CompanyRecords {
  /** The start of the company's time. */
  readonly origin: number;
  readonly company: HqCompany;
  readonly roster: readonly StaffAgent[];
  readonly paused: boolean;
  /** Those that the company has added from a link. */
  readonly skills: readonly CustomSkill[];
  /** A deleted ticket's key never comes again. */
  readonly lastTicket: number;
  /** What the providers did for the company this month. */
  readonly usage: MonthUsage;
  /** Until when each schedule was looked at. */
  readonly schedules: Readonly<Record<string, number>>;
  /** What the company has offered by itself, and never offers again. */
  readonly offered: readonly string[];
  readonly [ticket: `ticket:${string}`]: TicketFile;
  readonly [errand: `errand:${string}`]: Errand;
  /** By the id of the ticket or errand whose agent asks. */
  readonly [questions: `questions:${string}`]: readonly Exchange[];
  /** By the inbox item that offers it. */
  readonly [offer: `offer:${string}`]: Offer;
  /** By project: what the team has thought of since its last report. */
  readonly [ideas: `ideas:${string}`]: readonly InboxIdea[];
  /** By project: up to which move of HEAD everyone who waits for commits has looked. */
  readonly [commits: `commits:${string}`]: Readonly<Record<string, string>>;
  /** By ticket: what its person has learned from it, first a map of the project, then what the lead says. */
  readonly [growth: `growth:${string}`]: 'mapped' | 'over';
  /** By the subject of a step. */
  readonly [tries: `tries:${string}`]: Tries;
  /** By provider and model: until when it is not to be had, and why. */
  readonly [model: `away:${string}`]: { readonly until: number; readonly reason: string };
}
export type RecordName = keyof CompanyRecords;
/** A record that is undefined is removed. */
export type Records = { readonly [Name in RecordName]?: CompanyRecords[Name] | undefined };

/** The compiler takes a computed name for any name at all. */
export const recordAs = <Name extends RecordName>(
  name: Name,
  value: CompanyRecords[Name] | undefined,
) => ({ [name]: value }) as Records;
