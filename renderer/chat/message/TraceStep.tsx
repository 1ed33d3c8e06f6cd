/*
 * Draws one step of an agent as a list item: a thought as a paragraph, any other tool as a line
 * with its mark, detail, edit counts and verdict. Output and the preview of an edit open below
 * that line. Each item holds its own open or closed state. Because of memo an item is drawn again
 * only when a prop is a different value, so a step that has changed must arrive as a new object.
 */
import type { TraceActivityStep, TraceEdit } from '@brenvik/shared-types';
import { memo, useMemo, useState } from 'react';
import { Counts } from '../../app/controls/Counts';
import { Dot, Lamp } from '../../app/controls/Dot';
import { Icon } from '../../app/controls/Icon';
import { EditRows } from './EditRows';
import { editDiffRows, editDiffStats } from './editDiff';
import './Trace.css';
import { relativeToRoot, resultVerdict, toolLabel } from './traceText';

/**
 * Passing either limit makes a thought long: three short lines are cut, and so is one line of 161
 * characters.
 */
const LONG_THOUGHT = { chars: 160, lines: 2 };
/**
 * A running tool shows only the end of its output: of 12 lines, the last 5, from 8 to 12.
 */
const LIVE_LINES = 5;

interface TraceStepProps {
  step: TraceActivityStep;
  /** The last step that is shown. */
  latest: boolean;
  /** It waits for an answer of the user. */
  asking?: boolean;
  worktreePath: string;
}

/** One step of an agent, on one line. What it wrote or changed opens below. */
export const TraceStep = memo((props: TraceStepProps) =>
  props.step.tool === 'Thinking' ? <Thought {...props} /> : <ToolCall {...props} />,
);

/**
 * The latest thought is shown whole, so that it can be read as it grows. It can be cut, and get
 * its button, once it is no longer the latest.
 */
function Thought({ step: { detail = '' }, latest }: TraceStepProps) {
  const [isOpen, setOpen] = useState(false);
  // A blank thought takes no place in the list. The return comes after the hook, which must run on
  // each render.
  if (!detail.trim()) return null;
  const isLong =
    !latest &&
    (detail.length > LONG_THOUGHT.chars || detail.split('\n').length > LONG_THOUGHT.lines);
  return (
    <li className="thought">
      <p dir="auto" data-cut={(isLong && !isOpen) || undefined}>
        {detail.trim()}
      </p>
      {isLong && (
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? 'Show less' : 'Show all'}
        </button>
      )}
    </li>
  );
}

/**
 * DelegateRow and SubagentPanel use this mark too. It knows only done or not done, so a failed
 * step also gets the check, and the caller has to show the failure by its tone or its words.
 */
export const StepMark = ({ isDone }: { isDone: boolean }) =>
  isDone ? <Icon name="check" /> : <Dot tone="success" live />;

function ToolCall({ step, latest, asking, worktreePath }: TraceStepProps) {
  const { tool, detail = '', done, edit, result, isError } = step;
  // This matters only once the step is done. Until then the end of the output is shown without a
  // press.
  const [isOutputOpen, setOutputOpen] = useState(false);
  // The change that was made last stays open until the next step begins.
  const [isEditOpen, setEditOpen] = useState<boolean>();
  // Undefined means that the user has not chosen, and the change is then open while the step is
  // the latest or unfinished. A press stores true or false, and that choice holds from then on,
  // also when the next step begins.
  const showsEdit = isEditOpen ?? (latest || !done);

  return (
    <li>
      <div className="step" data-tone={isError && 'danger'}>
        {asking && !done ? <Lamp /> : <StepMark isDone={done} />}
        <b>{toolLabel(tool)}</b>
        {detail && (
          <code className="cut" title={detail}>
            {relativeToRoot(detail, worktreePath)}
          </code>
        )}
        {edit && (
          <EditCounts edit={edit} isOpen={showsEdit} onToggle={() => setEditOpen(!showsEdit)} />
        )}
        {asking && !done && <span className="step-verdict">waits for you</span>}
        {done && result && (
          <Verdict
            result={result}
            isOpen={isOutputOpen}
            onToggle={() => setOutputOpen(!isOutputOpen)}
          />
        )}
      </div>
      {!done && result && (
        <div className="step-output">{result.split('\n').slice(-LIVE_LINES).join('\n')}</div>
      )}
      {done && isOutputOpen && <div className="step-output step-output-whole">{result}</div>}
      {edit && showsEdit && <EditPreview edit={edit} isDone={done} {...{ detail, worktreePath }} />}
    </li>
  );
}

/**
 * The open state stays in ToolCall, because the button sits in the line while the content it opens
 * is drawn below it.
 */
interface ToggleProps {
  isOpen: boolean;
  onToggle: () => void;
}

function EditCounts({ edit, isOpen, onToggle }: ToggleProps & { edit: TraceEdit }) {
  // Counted again only when the edit is another object, not each time the preview is opened or
  // closed.
  const { added, removed } = useMemo(() => editDiffStats(edit), [edit]);
  // Without an added or removed line there is nothing to count, and no button is drawn.
  if (added + removed === 0) return null;
  return (
    <button
      type="button"
      className="step-more"
      title={isOpen ? 'Hide the change' : 'Show the change'}
      aria-expanded={isOpen}
      onClick={onToggle}
    >
      <Counts {...{ added, removed }} />
    </button>
  );
}

function Verdict({ result, isOpen, onToggle }: ToggleProps & { result: string }) {
  // The row shows one line, and `more` is the number offered behind it. At 0 there is nothing to
  // open, so plain text replaces the button.
  const { line, more } = resultVerdict(result);
  const text = <span className="cut">{line || 'done'}</span>;
  if (more === 0) return <span className="step-verdict">{text}</span>;
  return (
    <button
      type="button"
      className="step-verdict step-more"
      title={isOpen ? undefined : 'Show full output'}
      aria-expanded={isOpen}
      onClick={onToggle}
    >
      {isOpen ? (
        'Collapse output'
      ) : (
        <>
          {text} +{more} lines
        </>
      )}
    </button>
  );
}

interface EditPreviewProps {
  edit: TraceEdit;
  isDone: boolean;
  /**
   * Compared with the path of the edit, so that a path which the line above shows already is not
   * repeated.
   */
  detail: string;
  worktreePath: string;
}

function EditPreview({ edit, isDone, detail, worktreePath }: EditPreviewProps) {
  // A finished edit is shown from its head and one still under way from its tail, where new lines
  // arrive. isDone is a dependency for that reason: the rows change when the step ends, even if
  // the edit does not.
  const { rows, hidden } = useMemo(
    () => editDiffRows(edit, undefined, isDone ? 'head' : 'tail'),
    [edit, isDone],
  );
  if (rows.length === 0) return null;
  return (
    <div className="step-edit">
      {edit.path !== detail && (
        <p className="label cut" title={edit.path}>
          {relativeToRoot(edit.path, worktreePath)}
        </p>
      )}
      <EditRows rows={rows} />
      {(hidden > 0 || edit.truncated) && (
        <p className="label">{hidden > 0 ? `+${hidden} lines` : '…'}</p>
      )}
    </div>
  );
}
