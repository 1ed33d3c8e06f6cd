/*
 * Small pieces shared by the merge screens: the head with the file's name, the summary of the two
 * sides, and the error notice. They hold no state; what they show comes from the props.
 */
import type { ReactNode } from 'react';
import { Icon } from '../../app/controls/Icon';
import { Notice } from '../../app/controls/Notice';
import { splitPath } from '../review/changedFile';
import { type MergeSides, sideLabel } from './mergeSides';
import type { Conflict } from './useConflict';

/**
 * Children go after the gap, which is where the text view puts its navigation and menu.
 */
export function MergeHead({ path, children }: { path: string; children?: ReactNode }) {
  const { name, dir } = splitPath(path);
  return (
    <header className="merge-head">
      <Icon name="branch" />
      <b className="cut" title={path}>
        {name}
      </b>
      <span className="cut faint">{dir}</span>
      <span className="merge-gap" />
      {children}
    </header>
  );
}

/** What is merged, and the colours of its two sides. */
export function MergeContext({ sides }: { sides: MergeSides }) {
  return (
    <div className="merge-context">
      <span>{sides.summary}</span>
      {(['ours', 'theirs'] as const).map((side) => (
        <span
          key={side}
          className="merge-side"
          data-side={side}
          title={sideLabel(sides[side]).long}
        >
          {sideLabel(sides[side]).long}
        </span>
      ))}
      {sides.note && <span className="merge-note">{sides.note}</span>}
    </div>
  );
}

/**
 * The error lives in the shared `conflict`, so dismissing it here clears it for whichever screen
 * comes next. With no error set, nothing is drawn.
 */
export const ConflictError = ({ conflict: { error, setError } }: { conflict: Conflict }) =>
  error && (
    <Notice tone="danger" onDismiss={() => setError(undefined)}>
      {error}
    </Notice>
  );
