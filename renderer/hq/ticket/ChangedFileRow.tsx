/*
 * Draws one changed file as a clickable row, with its name first, its folder as the note and its
 * line counts at the end.
 */
import type { TicketFile } from '@brenvik/shared-types';
import { Counts } from '../../app/controls/Counts';
import { FileIcon } from '../../app/controls/FileIcon';
import { Row } from '../../app/controls/Row';

interface ChangedFileRowProps {
  file: TicketFile;
  current?: boolean;
  /** Shows how much of the change adds lines. */
  withShare?: boolean;
  onClick: () => void;
}

export function ChangedFileRow({
  file: { path, added, removed },
  current,
  withShare,
  onClick,
}: ChangedFileRowProps) {
  // Without a slash this is 0 and the whole path is the name. For `src/app/a.ts` it is 8, which
  // gives `a.ts` and the folder `src/app`.
  const nameStart = path.lastIndexOf('/') + 1;
  const name = path.slice(nameStart);
  // At least 1, so a file without counted lines gets widths of 0% and not NaN%. With 3 added and 1
  // removed, the bars take 75% and 25%.
  const all = Math.max(1, added + removed);
  return (
    <Row
      lead={<FileIcon name={name} />}
      title={name}
      note={path.slice(0, Math.max(nameStart - 1, 0))}
      end={
        <>
          {withShare && (
            <i className="change-share" aria-hidden="true">
              <i data-tone="success" style={{ width: `${(100 * added) / all}%` }} />
              <i data-tone="danger" style={{ width: `${(100 * removed) / all}%` }} />
            </i>
          )}
          <Counts {...{ added, removed }} />
        </>
      }
      tip={path}
      current={current}
      onClick={onClick}
    />
  );
}
