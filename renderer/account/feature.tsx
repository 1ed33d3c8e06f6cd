import { notYet } from '../app/features/notYet';

/** Offers an update that is ready, in the top bar. */
export const UpdateChip = notYet();
