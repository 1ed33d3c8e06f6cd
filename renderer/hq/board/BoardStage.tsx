import { useHqField } from '../store/useHq';
import { TicketBoard } from './TicketBoard';

/** The board with all that it reads of the company. */
export function BoardStage() {
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const office = useHqField((hq) => hq.office);
  const now = useHqField((hq) => hq.cursor);
  const ask = useHqField((hq) => hq.boardAsk);
  return <TicketBoard {...{ company, roster, office, now, ask }} />;
}
