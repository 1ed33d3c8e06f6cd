/*
 * Switches between the list and the page of one item, and keeps what has to outlive either of
 * them. The open id is state of this view, while the items and decisions come from the store, so
 * an item that leaves the inbox gives way to the list by itself. The store can also ask for a
 * certain item to be opened.
 */
import type {
  HqCompany,
  InboxDecision,
  InboxItem,
  OfficeState,
  StaffAgent,
} from '@brenvik/shared-types';
import { useLayoutEffect, useState } from 'react';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import { ticketOfItem } from '../store/waiting';
import { InboxItemPage } from './InboxItemPage';
import { InboxList } from './InboxList';
import './InboxView.css';

interface InboxViewProps {
  company: HqCompany;
  roster: readonly StaffAgent[];
  office: OfficeState;
  decisions: Readonly<Record<string, InboxDecision>>;
}

/** All that the company has brought to the user: a list, and one item at a time on its own page. */
export function InboxView({ company, roster, office, decisions }: InboxViewProps) {
  const [openId, setOpenId] = useState<string>();
  const [lastOpenId, setLastOpenId] = useState<string>();
  // Kept here because the list is unmounted while an item is open, and would forget it.
  const [isExpanded, setExpanded] = useState(false);
  const asked = useHqField((hq) => hq.inboxFocus);
  // A layout effect runs before the browser paints, so the list does not flash up ahead of the
  // item asked for.
  useLayoutEffect(() => {
    if (asked) setOpenId(hqActions.takeInboxFocus() ?? undefined);
  }, [asked]);

  const { grants } = company;
  const grantOf = (projectId: string | undefined) =>
    grants.find((grant) => grant.projectId === projectId);
  /** With a single project, its name says nothing. */
  const projectName = ({ id }: InboxItem) =>
    grants.length > 1 ? grantOf(ticketOfItem(office.tickets, id)?.ref.projectId)?.name : undefined;

  const item = openId === undefined ? undefined : office.inbox.find(({ id }) => id === openId);
  if (!item) {
    return (
      <InboxList
        items={office.inbox}
        {...{ roster, decisions, projectName }}
        lastOpenId={lastOpenId}
        isExpanded={isExpanded}
        onExpand={setExpanded}
        onOpen={setOpenId}
      />
    );
  }
  return (
    <InboxItemPage
      key={item.id}
      item={item}
      decision={decisions[item.id]}
      sender={roster.find(({ id }) => id === item.agentId)}
      projectName={projectName(item)}
      conflict={office.unapplied[item.id]?.error}
      folders={grantOf(item.projectId)?.folders ?? []}
      office={office}
      roster={roster}
      onBack={() => {
        // Both changes land in one render. The list needs the last id when it mounts, as it looks
        // at it only then.
        setOpenId(undefined);
        setLastOpenId(item.id);
      }}
    />
  );
}
