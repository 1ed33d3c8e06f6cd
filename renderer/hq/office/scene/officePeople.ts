import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import type { Object3D, Scene } from 'three';
import type { OfficeSettings } from '../../settings/officeSettings';
import type { OfficePlan } from '../plan/officePlan';
import type { Obstacles } from '../plan/planQueries';
import type { SeatFit } from './furnitureFits';

/** Where somebody belongs and what they do there, as the company's log tells it. */
export interface Presence {
  /** A granted project. */
  readonly projectId?: string;
  /** Types at a desk. */
  readonly busy?: boolean;
  readonly meeting?: boolean;
  /** Has nothing to do. */
  readonly waiting?: boolean;
  /** The user sent them to the lounge, or to the assistant's office. */
  readonly lounge?: boolean;
  readonly office?: boolean;
}

/** The furnished floor on which people move. */
export interface PeopledFloor {
  readonly plan: OfficePlan;
  readonly obstacles: Obstacles;
  readonly seatFits: ReadonlyMap<string, ReadonlyMap<string, SeatFit>>;
  readonly company: HqCompany;
  readonly roster: readonly StaffAgent[];
  readonly presence: ReadonlyMap<string, Presence>;
  readonly settings: OfficeSettings;
  /** People jump to their places. */
  readonly isStill: boolean;
}

export interface OfficeFigure {
  readonly id: string;
  readonly model: Object3D;
  readonly isSitting: boolean;
}

/** The people of the office. The scene draws them and knows no more about them. */
interface OfficePeople {
  /**
   * At the first time, everyone is where they belong. Later they walk there. Answers whether all of them could be
   * drawn.
   */
  readonly place: (floor: PeopledFloor, isFirst: boolean) => Promise<boolean>;
  /** `seconds` since the last drawn frame, and since the first one. */
  readonly step: (seconds: number, elapsed: number) => void;
  readonly figures: () => readonly OfficeFigure[];
  /** Somebody walks, sits down or gets up. */
  readonly isMoving: () => boolean;
  /** Somebody works or stands, and so moves a little. */
  readonly isAlive: () => boolean;
  readonly debug: () => readonly object[];
  readonly dispose: () => void;
}
export type StartPeople = (scene: Scene) => OfficePeople;
