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
  if (!ticket) return null;
  const parts = partsOf(office.tickets, ticketId);
  return (
    <TicketDrawer
      {...{ ticket, parts, company, roster, office }}
      stage={boardStage(ticket, parts)}
      byId={(id) => roster.find((agent) => agent.id === id)}
      leaving={drawer.isLeaving}
      onClose={drawer.leave}
    />
  );
}
