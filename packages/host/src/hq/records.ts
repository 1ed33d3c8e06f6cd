import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import type { Errand } from './errands';
import type { TicketFile } from './ticketFile';

/** What the company stores besides its log, by name. */
export interface CompanyRecords {
  /** The start of the company's time. */
  readonly origin: number;
  readonly company: HqCompany;
  readonly roster: readonly StaffAgent[];
  readonly paused: boolean;
  /** A deleted ticket's key never comes again. */
  readonly lastTicket: number;
  readonly [ticket: `ticket:${string}`]: TicketFile;
  readonly [errand: `errand:${string}`]: Errand;
  /** By provider and model: until when it is not to be had, and why. */
  readonly [model: `away:${string}`]: { readonly until: number; readonly reason: string };
}
export type RecordName = keyof CompanyRecords;
