/*
 * Looks up a ticket by its id in the office and shows it in the drawer, with its parts and the
 * stage worked out from both. Closing goes through `useDrawer`, which is given the store's close
 * action.
 */
import { useCallback } from 'react';
import { hqActions } from '../store/hqActions';
import { boardStage, partsOf } from '../store/stages';
import { useHqField } from '../store/useHq';
import { TicketDrawer } from '../ticket/TicketDrawer';
import { useDrawer } from '../ticket/useDrawer';

/** The ticket that is open over the floor. */
export function FloorTicketDrawer({ ticketId }: { ticketId: string }) {
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const office = useHqField((hq) => hq.office);
  const drawer = useDrawer(hqActions.closeFloorTicket);
  const ticket = office.tickets.find(({ ref }) => ref.id === ticketId);
  const byId = useCallback((id: string) => roster.find((agent) => agent.id === id), [roster]);
  // An id without a ticket shows nothing. This return has to stay below the hooks, which must run
  // in the same order on each render.
  if (!ticket) return null;
  const parts = partsOf(office.tickets, ticketId);
  return (
    <TicketDrawer
      {...{ ticket, parts, company, roster, office }}
      stage={boardStage(ticket, parts)}
      byId={byId}
      leaving={drawer.isLeaving}
      onClose={drawer.leave}
    />
  );
}
