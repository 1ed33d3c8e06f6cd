/*
 * Draws one entry of the waiting list as an option of a listbox, and unfolds the chosen one into
 * its text, files, ideas and buttons. The row holds no state: the parent says whether it is
 * selected or being replied to, and hears of a click or focus through onPick. What the buttons do
 * comes from actsOf, which is asked only for the selected row. An entry is an item, a talk or a
 * stopped ticket, and the helper functions turn each type into a title, a line of details and a
 * body.
 */
import type { InboxItem } from '@brenvik/shared-types';
import { LocateFixed } from 'lucide-react';
import { memo, type ReactNode, useEffect, useRef } from 'react';
import { Button } from '../../app/controls/Button';
import { Counts } from '../../app/controls/Counts';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { RequestChangesForm } from '../board/RequestChangesForm';
import { MiniAvatar } from '../controls/MiniAvatar';
import { probeWebGL } from '../office/scene/webgl';
import { hqActions } from '../store/hqActions';
import './inboxForms.css';
import { plainLine } from '../store/labels';
import { stoppedNote } from '../store/stages';
import { ConflictNotice, IdeaList } from './followUps';
import { InboxAnswerForm } from './InboxAnswerForm';
import { wordsOf } from './inboxItems';
import { ReportReplyForm } from './ReportReplyForm';
import type { WaitingActs, WaitingEntry } from './waitingEntries';

const FILES_SHOWN = 4;

interface WaitingItemRowProps {
  entry: WaitingEntry;
  domId: string;
  isSelected: boolean;
  isReplying: boolean;
  /**
   * Called while the selected row renders, so it must have no side effects. The actions it returns
   * run only on a click or a key.
   */
  actsOf: (entry: WaitingEntry) => WaitingActs;
  onPick: (id: string) => void;
  /** Stands above the row. */
  head: ReactNode;
}

/** One line, which unfolds into what settles it when it is chosen. */
export function WaitingItemRow(props: WaitingItemRowProps) {
  const { entry, domId, isSelected, isReplying, actsOf, onPick, head } = props;
  const row = useRef<HTMLDivElement>(null);
  // The reply form is put in the page in the same render that sets isReplying, so its textarea can
  // already be found when this effect runs. Closing the reply moves no focus.
  useEffect(() => {
    if (isReplying) row.current?.querySelector('textarea')?.focus();
  }, [isReplying]);
  const { id } = entry;
  // Only an item can lead to a place in the office here. For the other types the locate button is
  // left out.
  const projectId = entry.type === 'item' ? entry.projectId : undefined;
  return (
    <>
      {head}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the list has the keys */}
      <div
        ref={row}
        id={domId}
        role="option"
        aria-selected={isSelected}
        tabIndex={isSelected ? 0 : -1}
        className="waiting-row"
        onClick={() => !isSelected && onPick(id)}
        onFocus={(event) => event.target === event.currentTarget && !isSelected && onPick(id)}
      >
        <div className="waiting-line">
          <WaitingLine agent={entry.agent} title={titleOf(entry)} meta={metaOf(entry)} />
          {probeWebGL() && isSelected && projectId && (
            <IconButton
              icon={LocateFixed}
              small
              label="Show where they are"
              onClick={() => hqActions.focusArea(`project:${projectId}`)}
            />
          )}
        </div>
        {isSelected && <Unfolded entry={entry} acts={actsOf(entry)} isReplying={isReplying} />}
      </div>
    </>
  );
}

/**
 * Plain strings instead of the entry, so that memo can compare them by value. An entry object that
 * is new but says the same does not draw the line again.
 */
interface WaitingLineProps {
  agent: WaitingEntry['agent'];
  title: string;
  meta: string;
}
/** Drawn again only when its words change: there may be hundreds. */
const WaitingLine = memo(({ agent, title, meta }: WaitingLineProps) => (
  <>
    {agent ? <MiniAvatar agent={agent} size="sm" /> : <Dot tone="danger" />}
    <span className="waiting-words">
      <span className="cut" title={title}>
        {title}
      </span>
      <small className="cut">{meta}</small>
    </span>
  </>
));

function titleOf(entry: WaitingEntry): string {
  switch (entry.type) {
    // "TIDE-41 · Round water heights" becomes "Round water heights". A title without the dot stays
    // as it is.
    case 'item':
      // The key of the ticket stands before the first dot.
      return entry.item.title.replace(/^[^·]+·\s*/, '');
    case 'talk':
      return plainLine(entry.text);
    case 'stopped':
      return entry.ticket.ref.title;
  }
}

/**
 * The small line under the title. An item whose agent is not given shows the agent's id instead of
 * a name.
 */
function metaOf(entry: WaitingEntry): string {
  const { agent, projectName } = entry;
  switch (entry.type) {
    case 'item': {
      return joined(agent?.name ?? entry.item.agentId, wordsOf(entry.item).kind, projectName);
    }
    case 'talk':
      return joined(entry.agent.name, 'answered you');
    case 'stopped':
      return joined(entry.ticket.ref.key, projectName);
  }
}
/**
 * Leaves out missing and empty parts, so no separator stands alone: "a", undefined and "b" give "a
 * · b".
 */
const joined = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' · ');

/**
 * The longer text of an unfolded entry. A question shows its full body, because it has to be read
 * to be answered, and other items show their summary. A talk has none, since its text is already
 * the title.
 */
function bodyOf(entry: WaitingEntry): string | undefined {
  switch (entry.type) {
    case 'item':
      return entry.item.kind === 'question' ? entry.item.body : entry.item.summary;
    case 'stopped':
      return stoppedNote(entry.ticket, []);
    case 'talk':
      return undefined;
  }
}

interface UnfoldedProps {
  entry: WaitingEntry;
  acts: WaitingActs;
  isReplying: boolean;
}

/**
 * Shows the parts that the entry has, in a fixed order. A question gets the answer form in place
 * of all the buttons, and a reply form comes last while the entry is being replied to. The list
 * finds the textarea and the primary button in here by selector when Enter is pressed, so their
 * element and class names matter to it.
 */
function Unfolded({ entry, acts, isReplying }: UnfoldedProps) {
  const body = bodyOf(entry);
  // Undefined for talks and stopped tickets, which switches off the files, the ideas and both
  // forms for them with a single check.
  const item = entry.type === 'item' ? entry.item : undefined;
  // Each action may be missing, and its button is then not drawn.
  const { yes, no, reply, open } = acts;
  return (
    <div className="waiting-more">
      {body && (
        <p className="waiting-body" dir="auto">
          {body}
        </p>
      )}
      {item?.files && item.files.length > 0 && <Files files={item.files} />}
      {item?.ideas && item.ideas.length > 0 && item.projectId && (
        <IdeaList ideas={item.ideas} projectId={item.projectId} />
      )}
      {entry.type === 'item' && entry.conflict !== undefined && (
        <ConflictNotice ticketId={entry.ticketId} text={entry.conflict} />
      )}
      {item?.kind === 'question' ? (
        <InboxAnswerForm itemId={item.id} />
      ) : (
        <div className="inbox-buttons">
          {yes && (
            <Button small kind="primary" onClick={yes.run}>
              {yes.label}
            </Button>
          )}
          {no && (
            <Button small onClick={no.run}>
              {no.label}
            </Button>
          )}
          {reply && (
            <Button small aria-pressed={item && isReplying} onClick={reply.run}>
              {reply.label}
            </Button>
          )}
          {entry.type === 'item' && entry.item.kind === 'patch' && entry.ticketId && (
            <RequestChangesForm ticketId={entry.ticketId} />
          )}
          {open && (
            <Button small kind="quiet" className="waiting-open" onClick={open.run}>
              {open.label}
            </Button>
          )}
        </div>
      )}
      {item && isReplying && <ReportReplyForm report={item} compact />}
    </div>
  );
}

/**
 * Shows the first files and counts the rest: 6 files give 4 lines and "and 2 more", while exactly
 * 4 give no such line.
 */
const Files = ({ files }: { files: NonNullable<InboxItem['files']> }) => (
  <ul className="waiting-files">
    {files.slice(0, FILES_SHOWN).map(({ path, added, removed }) => (
      <li key={path}>
        <span className="cut" title={path}>
          {path}
        </span>
        <Counts added={added} removed={removed} />
      </li>
    ))}
    {files.length > FILES_SHOWN && <li className="faint">and {files.length - FILES_SHOWN} more</li>}
  </ul>
);
