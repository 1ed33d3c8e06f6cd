export type DutyKind = 'inspect' | 'tests' | 'research' | 'audit' | 'custom';
export type DutyWhen = 'change' | 'hourly' | 'daily' | 'weekly';

/** Work that a project's team keeps doing without being asked. */
export interface StandingDuty {
  readonly id: string;
  readonly kind: DutyKind;
  readonly when: DutyWhen;
  readonly on: boolean;
  /** Narrows the duty; for a "custom" one it says what to do. */
  readonly brief?: string;
  /** Agent ids. Absent means anyone who fits. */
  readonly who?: readonly string[];
}
