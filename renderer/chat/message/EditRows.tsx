import { InlineRow } from '../../files/review/InlineDiff';
import type { EditRow } from './editDiff';

/** The changed lines of an edit, which has no line numbers. */
export const EditRows = ({ rows }: { rows: readonly EditRow[] }) => (
  <div className="diff edit-rows">
    <div>
      {rows.map(({ kind, text }, index) => {
        const isHead = kind === 'ctx' && text.startsWith('@@ ');
        const row = { kind: isHead ? ('hunk' as const) : kind, text, oldNo: null, newNo: null };
        // biome-ignore lint/suspicious/noArrayIndexKey: a row has nothing else
        return <InlineRow key={index} row={{ ...row, hunk: 0 }} />;
      })}
    </div>
  </div>
);
