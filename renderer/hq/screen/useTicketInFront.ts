import { useState } from 'react';
import type { HqState } from '../store/hqState';
import { useHqField } from '../store/useHq';
import { topWindow } from '../store/windows';

/** The ticket that is open over the board or the floor. */
export const openTicketOf = ({ stage, boardTicket, floorTicket }: HqState) =>
  stage === 'board' ? boardTicket : floorTicket;

/** The floating windows and the open ticket lie over each other. What the user opened last is in front. */
export function useIsTicketInFront(): boolean {
  const ticket = useHqField(openTicketOf);
  const newest = useHqField(({ widgets }) => topWindow(widgets)?.z);
  const [seen, setSeen] = useState({ ticket, newest, isInFront: true });
  if (seen.ticket !== ticket || seen.newest !== newest)
    setSeen({ ticket, newest, isInFront: seen.ticket !== ticket });
  return ticket !== null && seen.isInFront;
}
