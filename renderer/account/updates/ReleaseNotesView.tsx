/*
 * Draws parsed release notes as a header, chips that jump to a section, a body and a footer with
 * buttons. The body hands each section to Section, which hands each bullet to Item. A chip and its
 * section meet in the data-section attribute: goTo looks in the body for the title that Section
 * wrote there. The view holds no state, so closing and the main action are left to the caller.
 */
import { ArrowUpRight, Check, ChevronUp, Minus, Plus, Shield } from 'lucide-react';
import { useRef } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import {
  InlineCode,
  type ReleaseNoteItem,
  type ReleaseNoteSection,
  type ReleaseNotes,
  splitLeadSentence,
} from './releaseNotes';
import './ReleaseNotesView.css';

/**
 * Section looks its icon up by title and has no fallback, so each title that can start a section
 * needs an entry here.
 */
const ICONS = { Added: Plus, Improved: ChevronUp, Fixed: Check, Security: Shield, Removed: Minus };

interface ReleaseNotesViewProps {
  kicker: string;
  title: string;
  notes: ReleaseNotes;
  /**
   * Address of the full list of changes. Without it the footer leaves that button out.
   */
  changelog?: string;
  /** Without one, the button only closes. */
  action?: { readonly label: string; readonly run: () => void };
  /**
   * The close button calls this, and so does the main button when there is no action. With an
   * action, the main button runs that alone and does not call this.
   */
  onClose: () => void;
}

/** What a version brings, inside a popover. */
export function ReleaseNotesView(props: ReleaseNotesViewProps) {
  const { kicker, title, notes, changelog, action, onClose } = props;
  const body = useRef<HTMLDivElement>(null);
  const { intro, sections } = notes;

  function goTo(section: string) {
    // The title goes into the selector as it is, which works because titles come from a fixed list
    // of plain words.
    const target = body.current?.querySelector(`[data-section="${section}"]`);
    target?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }
  return (
    <div className="release-notes">
      <header>
        <div>
          <span className="label">{kicker}</span>
          <h2 className="title">{title}</h2>
        </div>
        <IconButton icon="close" label="Close release notes" tip="Close" onClick={onClose} />
      </header>
      {sections.length > 1 && (
        <nav aria-label="Changes in this release">
          {sections.map(({ title: section, items }) => (
            <Chip key={section} onClick={() => goTo(section)}>
              {items.length} {section}
            </Chip>
          ))}
        </nav>
      )}
      <div className="release-notes-body" ref={body}>
        {intro && (
          <p>
            <InlineCode text={intro} />
          </p>
        )}
        {sections.map((section) => (
          <Section key={section.title} {...section} />
        ))}
      </div>
      <footer>
        {changelog && (
          <Button
            kind="quiet"
            onClick={() => void bridge.shell?.openExternal?.(changelog).catch(() => undefined)}
          >
            Full changelog
            <Icon name={ArrowUpRight} />
          </Button>
        )}
        <Button kind="primary" onClick={action ? action.run : onClose}>
          {action ? action.label : 'Got it'}
        </Button>
      </footer>
    </div>
  );
}

/**
 * The number beside the heading counts the top bullets only: two bullets, one of them with a
 * child, show 2.
 */
function Section({ title, items }: ReleaseNoteSection) {
  return (
    <section data-section={title}>
      <h3>
        <Icon name={ICONS[title]} />
        {title}
        <span className="faint">{items.length}</span>
      </h3>
      <ul>
        {items.map((item) => (
          <Item key={item.text} {...item} />
        ))}
      </ul>
    </section>
  );
}

/**
 * An empty rest means that the note is short or has no first sentence worth setting apart, and
 * then the whole text is drawn without bold.
 */
function Item({ text, children }: ReleaseNoteItem) {
  const { lead, rest } = splitLeadSentence(text);
  return (
    <li>
      {rest ? (
        <>
          <b>
            <InlineCode text={lead} />
          </b>{' '}
          <InlineCode text={rest} />
        </>
      ) : (
        <InlineCode text={text} />
      )}
      {children.length > 0 && (
        <ul>
          {children.map((child) => (
            <li key={child}>
              <InlineCode text={child} />
            </li>
          ))}
        </ul>
      )}
    </li>
  );
}
