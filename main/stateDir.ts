import { userStateDir } from '@brenvik/state';

/** Read when this module loads, after the start has settled the environment. */
export const STATE_DIR = userStateDir();
