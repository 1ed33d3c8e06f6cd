import { rm, stat } from 'node:fs/promises';
import type { OfficeTicket } from '@brenvik/shared-types';
import type { CompanyLog } from '../companyLog';
import type { Due } from '../engine';
import { recordAs } from '../records';
import type { TicketPlace } from '../ticketFile';
import { type TicketTrees, treeFolder } from '../workspace/ticketTrees';
import { removeTree } from '../workspace/workingTrees';

type OpenTrees = (place: TicketPlace) => Promise<TicketTrees>;

/** The company has given up, and the user may still want what there is. */
const isKept = ({ stage, history, startedAgainAs }: OfficeTicket) =>
  stage === 'stopped' && history.at(-1)?.actor === 'system' && !startedAgainAs;

/** A closed or deleted ticket needs no files any more. */
export function tidying(
  log: CompanyLog,
  id: string,
  ticket: OfficeTicket | undefined,
  open: OpenTrees,
): Due | undefined {
  const file = log.record(`ticket:${id}`);
  const place = file?.place;
  const wanted = ticket && isKept(ticket) ? 'tree' : 'all';
  if (!file || (ticket && (!place || file.tidied === wanted))) return undefined;
  /** Others write into the record while the files are removed. */
  function records() {
    if (!ticket)
      return { ...recordAs(`ticket:${id}`, undefined), ...recordAs(`questions:${id}`, undefined) };
    const { built: _, answer: __, start: ___, ...kept } = log.record(`ticket:${id}`) ?? {};
    return recordAs(`ticket:${id}`, { ...kept, tidied: wanted });
  }
  return {
    ...{ id: `${id}:tidy-${wanted}`, subject: id, rank: Number.MAX_SAFE_INTEGER },
    async act() {
      const isThere = place && (await stat(place.project).catch(() => undefined));
      if (isThere) {
        const { repository, own } = await open(place);
        await removeTree(repository, own, wanted === 'tree');
      } else if (place) {
        // The project has moved or is on another disk. Its working tree lies here.
        await rm(treeFolder(log.folder, place.branch), { recursive: true, force: true });
      }
      return { records: records() };
    },
    // What fails after the end changes nothing.
    giveUp: () => ({ records: records() }),
  };
}
