import { stat } from 'node:fs/promises';
import type { OfficeTicket } from '@brenvik/shared-types';
import type { Due } from '../engine';
import { recordAs } from '../records';
import type { TicketFile, TicketPlace } from '../ticketFile';
import type { TicketTrees } from '../workspace/ticketTrees';
import { removeTree } from '../workspace/workingTrees';

type OpenTrees = (place: TicketPlace) => Promise<TicketTrees>;

/** The company has given up, and the user may still want what there is. */
const isKept = ({ stage, history, startedAgainAs }: OfficeTicket) =>
  stage === 'stopped' && history.at(-1)?.actor === 'system' && !startedAgainAs;

/** A closed or deleted ticket needs no files any more. */
export function tidying(
  id: string,
  file: TicketFile | undefined,
  ticket: OfficeTicket | undefined,
  open: OpenTrees,
): Due | undefined {
  const place = file?.place;
  const wanted = ticket && isKept(ticket) ? 'tree' : 'all';
  if (!file || (ticket && (!place || file.tidied === wanted))) return undefined;
  const { built: _, answer: __, start: ___, ...kept } = file;
  const records = {
    ...recordAs(`ticket:${id}`, ticket && { ...kept, tidied: wanted }),
    ...(!ticket && recordAs(`questions:${id}`, undefined)),
  };
  return {
    ...{ id: `${id}:tidy-${wanted}`, subject: id, rank: Number.MAX_SAFE_INTEGER },
    async act() {
      const isThere = place && (await stat(place.project).catch(() => undefined));
      if (isThere) {
        const { repository, own } = await open(place);
        await removeTree(repository, own, wanted === 'tree');
      }
      return { records };
    },
    // What fails after the end changes nothing.
    giveUp: () => ({ records }),
  };
}
