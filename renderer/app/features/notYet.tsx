import { Empty } from '../controls/Empty';

/** Stands for what this version does not have: `notYet('Pull requests are')`. Without a subject nothing is shown. */
export const notYet = (subject?: string) => () =>
  subject && <Empty>{subject} not part of this version yet.</Empty>;
