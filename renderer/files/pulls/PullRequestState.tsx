/*
 * Shows the state of a pull request as a chip, accented when merged or open and plain for drafts
 * and closed ones.
 */
import type { PullRequest } from '@brenvik/shared-types';
import { Chip } from '../../app/controls/Chip';
import { prStateLabel } from './pullRequests';

export function PullRequestState({
  pull,
}: {
  pull: Pick<PullRequest, 'state' | 'mergedAt' | 'isDraft'>;
}) {
  const label = prStateLabel(pull);
  return <Chip tone={label === 'Merged' || label === 'Open' ? 'accent' : undefined}>{label}</Chip>;
}
