/*
 * Shows one inbox item in full, from its facts and sender down to its files and the reply form.
 * The item's kind chooses the sections: a question shows its body as plain text with an answer
 * form, a patch its evidence and changed files, and other kinds their body as Markdown. The
 * decision comes in from outside: the buttons only call the store, and the page changes when the
 * new decision arrives as a prop. Focus is moved by hand, because the controls that held it can
 * vanish on opening and on deciding.
 */
import type {
  InboxDecision,
  InboxItem,
  OfficeState,
  ProjectGrant,
  StaffAgent,
} from '@brenvik/shared-types';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Counts } from '../../app/controls/Counts';
import type { Tone } from '../../app/controls/tone';
import { counted } from '../../app/format';
import { isFocusLost } from '../../app/isFocusLost';
import { Markdown } from '../../app/markdown/Markdown';
import { MiniAvatar } from '../controls/MiniAvatar';
import { hqActions } from '../store/hqActions';
import './inboxForms.css';
import { ticketOfItem } from '../store/waiting';
import { EvidenceSection } from '../ticket/EvidenceSection';
import { AttachmentList } from './AttachmentList';
import { ConflictNotice, DoItAgainButton, IdeaList } from './followUps';
import { InboxAnswerForm } from './InboxAnswerForm';
import './InboxItemPage.css';
import { decidedLabel, wordsOf } from './inboxItems';
import { PatchFiles } from './PatchFiles';
import { ReportReplyForm } from './ReportReplyForm';

interface InboxItemPageProps {
  item: InboxItem;
  decision: InboxDecision | undefined;
  /** Missing when the agent has left the company. */
  sender: StaffAgent | undefined;
  projectName: string | undefined;
  /** Why the change could not be put into the project. */
  conflict: string | undefined;
  folders: NonNullable<ProjectGrant['folders']>;
  office: OfficeState;
  roster: readonly StaffAgent[];
  onBack: () => void;
}

/**
 * A declined item has no entry, so its chip keeps the plain tone.
 */
const DECIDED_TONES: Readonly<Partial<Record<InboxDecision, Tone>>> = {
  applied: 'success',
  changes: 'warn',
};

export function InboxItemPage(props: InboxItemPageProps) {
  const { item, decision, sender, projectName, conflict, folders, office, roster, onBack } = props;
  // The lists may be missing from an item. The empty defaults let the sections below test the
  // length alone.
  const { kind, summary, files = [], ideas = [], attachments = [] } = item;
  // Undefined for an item that belongs to no ticket. The evidence and the ticket button are then
  // left out.
  const ticketId = ticketOfItem(office.tickets, item.id)?.ref.id;

  // The row that opened the item is gone, and so are its buttons once it is decided.
  const title = useRef<HTMLHeadingElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when buttons may have gone
  useEffect(() => {
    // Runs on opening and after each change of the decision, but takes the focus only if nothing
    // else has it. The heading gets it rather than a button, so a repeated Enter decides nothing.
    if (isFocusLost()) title.current?.focus({ preventScroll: true });
  }, [decision]);

  /** Out of a field first, then back to the list. Only there it closes the window. */
  function leave(event: KeyboardEvent) {
    // A control inside that has already used the key has prevented its default, and the page must
    // not act on it a second time.
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    event.preventDefault();
    // In a text area the first Escape only moves the focus to the heading, so what was typed
    // stays. The next one then comes from the heading and goes back to the list.
    if (event.target instanceof HTMLTextAreaElement) title.current?.focus({ preventScroll: true });
    else onBack();
  }

  return (
    <article className="inbox-item" aria-label={item.title} onKeyDown={leave}>
      <Button kind="quiet" small icon="left" className="inbox-back" onClick={onBack}>
        Inbox
      </Button>
      <header>
        <p className="inbox-facts">
          {decision ? (
            <Chip tone={DECIDED_TONES[decision]}>{decidedLabel(item, decision)}</Chip>
          ) : (
            <Chip tone={kind === 'question' ? 'warn' : undefined}>{wordsOf(item).kind}</Chip>
          )}
          {projectName && <span className="label">{projectName}</span>}
        </p>
        <h3 ref={title} className="title" dir="auto" tabIndex={-1}>
          {item.title}
        </h3>
        <p className="inbox-sender soft">
          <MiniAvatar agent={sender ?? { name: item.agentId, hue: 0 }} size="sm" />
          {sender?.name ?? item.agentId}
          {files.length > 0 && (
            <>
              <span>· {counted(files.length, 'file')}</span>
              <Counts added={sum(files, 'added')} removed={sum(files, 'removed')} />
            </>
          )}
        </p>
      </header>

      {kind === 'patch' && ticketId && (
        <EvidenceSection office={office} ticketId={ticketId} roster={roster} />
      )}
      {kind === 'question' && (
        <p className="inbox-text" dir="auto">
          {item.body}
        </p>
      )}
      <Decision {...{ item, decision, ticketId }} />
      {!decision && conflict !== undefined && (
        <ConflictNotice ticketId={ticketId} text={conflict} />
      )}
      {summary && kind !== 'question' && (
        <p className="inbox-text" dir="auto">
          {summary}
        </p>
      )}

      {kind === 'patch' && files.length > 0 && <PatchFiles files={files} patch={item.body} />}
      {kind !== 'patch' && kind !== 'question' && item.body && item.body !== summary && (
        <Markdown content={item.body} />
      )}
      {ideas.length > 0 && item.projectId && <IdeaList ideas={ideas} projectId={item.projectId} />}
      {attachments.length > 0 && (
        <AttachmentList itemId={item.id} attachments={attachments} folders={folders} />
      )}
      {kind === 'report' && (
        <div className="card inbox-reply">
          <ReportReplyForm report={item} />
        </div>
      )}
    </article>
  );
}

/**
 * Adds up one side over all files: 3 and 4 added lines give 7, and no files give 0.
 */
const sum = (files: NonNullable<InboxItem['files']>, side: 'added' | 'removed') =>
  files.reduce((total, file) => total + file[side], 0);

interface DecisionProps {
  item: InboxItem;
  decision: InboxDecision | undefined;
  ticketId: string | undefined;
}

/** The buttons that decide the item, and those that lead on from it. */
function Decision({ item, decision, ticketId }: DecisionProps) {
  const { id, kind } = item;
  // An open question is decided by its form. Once decided, it falls through to the buttons below,
  // where only those that lead on are left.
  if (!decision && kind === 'question') return <InboxAnswerForm itemId={id} />;

  const isPatch = kind === 'patch';
  // A patch can lead to its ticket at any time, other kinds only after the decision. Without a
  // ticket nothing is drawn.
  const openTicket = ticketId && (decision || isPatch) && (
    <Button onClick={() => hqActions.showTicket(ticketId)}>Open ticket</Button>
  );
  // The words for both answers depend on the item, but a patch has its own fixed word for yes.
  const { yes, no } = wordsOf(item);
  return (
    <div className="inbox-buttons">
      {!decision && (
        <Button kind="primary" onClick={() => void hqActions.decide(id, 'applied')}>
          {isPatch ? 'Apply to project' : yes}
        </Button>
      )}
      <DoItAgainButton item={item} />
      {!decision && <Button onClick={() => void hqActions.decide(id, 'declined')}>{no}</Button>}
      {openTicket}
    </div>
  );
}
