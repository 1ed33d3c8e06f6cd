/*
 * Edits a private copy of a plan's steps, whose titles can be changed and which can be added,
 * moved and deleted. Each handler builds a new array of rows, so the list that came in stays as it
 * was. Saving strips the row ids and hands the steps to onSave. The props are read once, when the
 * editor opens, so a later change to the steps does not show in it.
 */
import type { PlanStep } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { TextField } from '../../app/controls/TextField';

interface PlanEditorProps {
  steps: readonly PlanStep[];
  onSave: (steps: readonly PlanStep[]) => void;
  onCancel: () => void;
}

/**
 * The id serves as React's key. Titles may repeat and indexes shift when a row moves, so neither
 * could tie a text field to its step.
 */
interface EditedStep {
  readonly id: number;
  readonly step: PlanStep;
}

/** The plan changes only when it is saved. */
export function PlanEditor({ steps, onSave, onCancel }: PlanEditorProps) {
  const [rows, setRows] = useState<readonly EditedStep[]>(() =>
    steps.map((step, id) => ({ id, step })),
  );
  // Saving is off while all titles are blank. This covers an empty list too, as some() gives false
  // for it.
  const hasTitle = rows.some(({ step }) => step.title.trim());

  // Both the row and its step are copied, so the id, the status and the other fields stay with the
  // new title.
  const rename = (index: number, row: EditedStep, title: string) =>
    setRows(rows.with(index, { ...row, step: { ...row.step, title } }));
  // Swaps two neighbours: index 2 moved by -1 turns A, B, C into A, C, B. Past either end one of
  // the two is undefined, and nothing happens.
  function move(index: number, by: 1 | -1) {
    const [row, other] = [rows[index], rows[index + by]];
    if (row && other) setRows(rows.with(index, other).with(index + by, row));
  }
  // The new id is one above the highest in use: 0, 2 and 5 give 6. The -1 makes the first id of an
  // empty list 0, where Math.max without arguments would give -Infinity.
  function add() {
    const id = Math.max(-1, ...rows.map((row) => row.id)) + 1;
    setRows([...rows, { id, step: { title: '', status: 'pending' } }]);
  }

  return (
    <>
      <ol className="plan-editor">
        {rows.map((row, index) => {
          // A finished step is a record, so its title is locked and its delete button gives the
          // reason.
          const isFinished = row.step.status === 'done' || row.step.status === 'skipped';
          return (
            <li key={row.id}>
              <span className="label">{index + 1}.</span>
              <TextField
                label={`Step ${index + 1}`}
                labelHidden
                disabled={isFinished}
                value={row.step.title}
                onChange={(title) => rename(index, row, title)}
              />
              <IconButton
                small
                icon="arrow-up"
                label="Move up"
                disabled={index === 0}
                onClick={() => move(index, -1)}
              />
              <IconButton
                small
                icon="arrow-down"
                label="Move down"
                disabled={index === rows.length - 1}
                onClick={() => move(index, 1)}
              />
              <IconButton
                small
                icon="close"
                label="Delete step"
                unavailable={isFinished && 'A finished step stays in the record'}
                onClick={() => setRows(rows.filter(({ id }) => id !== row.id))}
              />
            </li>
          );
        })}
      </ol>
      <footer>
        <div className="plan-actions">
          <Button kind="quiet" icon="plus" onClick={add}>
            Add step
          </Button>
          <Button kind="quiet" onClick={onCancel}>
            Cancel
          </Button>
          <Button
            kind="primary"
            disabled={!hasTitle}
            onClick={() => onSave(rows.map(({ step }) => step))}
          >
            Save plan
          </Button>
        </div>
      </footer>
    </>
  );
}
