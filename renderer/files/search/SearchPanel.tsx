/*
 * Searches the text of a project as the person types and lists the matches below their files. The
 * words, switches and filters go to useTextSearch, buildSearchRows makes rows of its answer, and
 * useResultKeys moves the choice through them while the focus stays in a field. Picking a row
 * opens its match or folds its file. Folded files are stored with their query and the number of
 * shown rows with its answer, so both fall back to their defaults for a new search without an
 * effect that resets them.
 */
import type { SearchOptions } from '@brenvik/shared-types';
import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { FileIcon } from '../../app/controls/FileIcon';
import { Caret } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { RowTail } from '../../app/controls/Row';
import { SearchField } from '../../app/controls/SearchField';
import { TextField } from '../../app/controls/TextField';
import { Tooltip } from '../../app/controls/Tooltip';
import type { PanelPageProps } from '../../app/features/feature';
import { ResultRows, useResultKeys } from '../ResultRows';
import { entryName } from '../tree/treeNodes';
import { buildSearchRows, type HitRow, type SearchRow, searchSummary } from './searchRows';
import { type SearchAnswer, useTextSearch } from './useTextSearch';
import './SearchPanel.css';

/**
 * Counts rows of files as well as rows of matches.
 */
const PAGE_ROWS = 200;
/** In a narrow panel a match further right would be cut off. */
const SHOWN_BEFORE_MATCH = 24;

/**
 * The first entry is the name of the option in SearchOptions, the second the label, the third the
 * sign on the button. Without "as const" the names would be plain strings and could not index the
 * toggles.
 */
const TOGGLES = [
  ['caseSensitive', 'Match case', 'Aa'],
  ['wholeWord', 'Whole word', 'ab'],
  ['useRegex', 'Regular expression', '.*'],
] as const;

/** Finds a text in all files of the project, and opens them where it stands. */
export function SearchPanel({ cwd, active, focusRequest, onOpenHit }: PanelPageProps) {
  const [text, setText] = useState('');
  const [toggles, setToggles] = useState<SearchOptions>({});
  const [include, setInclude] = useState('');
  const [exclude, setExclude] = useState('');
  // Decides only whether the two fields are shown. Patterns typed before go on applying while the
  // fields are hidden.
  const [hasFilters, setFilters] = useState(false);
  // The text is trimmed, so a space typed at the end does not change what is searched, and a blank
  // pattern is passed as undefined, not as an empty one.
  const { answer, isSearched, isLoading } = useTextSearch(cwd, text.trim(), {
    ...toggles,
    includePattern: include.trim() || undefined,
    excludePattern: exclude.trim() || undefined,
  });

  // The query is compared, not the answer, so a fresh answer to the same query keeps its files
  // folded.
  const [closed, setClosed] = useState({ query: '', files: new Set<string>() });
  const rows = useMemo(
    () => buildSearchRows(answer.results, closed.query === answer.query ? closed.files : NONE),
    [answer, closed],
  );
  const [page, setPage] = useState({ answer, rows: PAGE_ROWS });
  // A number of rows chosen for an earlier answer no longer counts: the new list starts at one
  // page again.
  const shownRows = page.answer === answer ? page.rows : PAGE_ROWS;
  // Below zero when the list is shorter than a page, so it has to be tested for more than zero
  // before it is shown.
  const hidden = rows.length - shownRows;
  // The keys get all the rows, not just the shown ones, so the arrows can move past the end of the
  // page, or round from the first row to the last.
  const keys = useResultKeys({ rows, search: answer, goesRound: true, onPick: pick });
  // Brings a choice beyond the page into view: index 449 raises the limit to 649. Setting state
  // while rendering makes React render again at once, and it ends there, because the new limit is
  // above the index.
  if (keys.list.index >= shownRows) setPage({ answer, rows: keys.list.index + PAGE_ROWS });

  function pick(row: SearchRow) {
    if (row.kind === 'hit') {
      const { filePath: path, line, column, length } = row;
      return onOpenHit({ path, line, column, length });
    }
    // A copy, because React must see a new object and NONE is shared. delete answers false when
    // the file was not folded, and then it is added, so one pick folds and the next unfolds.
    const files = new Set(closed.query === answer.query ? closed.files : NONE);
    if (!files.delete(row.filePath)) files.add(row.filePath);
    setClosed({ query: answer.query, files });
  }

  const panel = useRef<HTMLDivElement>(null);
  // As an effect event it reads the current value of active without being a dependency. The effect
  // therefore runs for a new focus request, and not because the panel became active. Selecting the
  // old words lets the next typing replace them.
  const takeFocus = useEffectEvent(() => {
    if (!active) return;
    const field = panel.current?.querySelector('input');
    field?.focus();
    field?.select();
  });
  useEffect(() => {
    if (focusRequest) takeFocus();
  }, [focusRequest]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows of its fields choose among the rows below
    <div
      ref={panel}
      className="search-panel"
      onKeyDown={(event: KeyboardEvent) => {
        // The rows still answer the words of before.
        const isEarly = isLoading && event.key === 'Enter';
        // Keys from the search field and both filter fields bubble up to here. Buttons are left
        // out so that Enter and the arrows keep their usual meaning there, and Enter is dropped
        // while loading, as it would pick a row of the former search.
        if (event.target instanceof HTMLInputElement && !isEarly) keys.onKeyDown(event);
      }}
    >
      <div className="search-panel-bar">
        <SearchField
          {...keys.field}
          label="Search in files"
          placeholder="Search in files"
          value={text}
          onChange={setText}
        />
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would want a legend */}
        <div className="search-panel-toggles" role="group" aria-label="Search options">
          {TOGGLES.map(([option, label, sign]) => (
            <Tooltip key={option} label={label}>
              <Button
                kind="quiet"
                small
                className="button-icon code"
                aria-label={label}
                aria-pressed={toggles[option] ?? false}
                onClick={() => setToggles({ ...toggles, [option]: !toggles[option] })}
              >
                {sign}
              </Button>
            </Tooltip>
          ))}
        </div>
        <IconButton
          icon="filter"
          label="Files to include or exclude"
          small
          pressed={hasFilters}
          onClick={() => setFilters(!hasFilters)}
        />
      </div>
      {hasFilters && (
        <div className="search-panel-filters">
          <TextField
            label="Files to include"
            labelHidden
            placeholder="Files to include — src/**, *.ts"
            spellCheck={false}
            value={include}
            onChange={setInclude}
          />
          <TextField
            label="Files to exclude"
            labelHidden
            placeholder="Files to exclude — **/dist/**"
            spellCheck={false}
            value={exclude}
            onChange={setExclude}
          />
        </div>
      )}
      {isSearched && <Status {...{ answer, isLoading }} />}
      {rows.length > 0 && (
        <ResultRows
          {...keys.list}
          rows={rows.slice(0, shownRows)}
          label="Search results"
          keyOf={({ id }) => id}
          rowProps={(row) =>
            row.kind === 'file'
              ? { title: row.filePath, 'aria-expanded': !row.collapsed }
              : { title: row.text }
          }
        >
          {(row) => (row.kind === 'hit' ? <Hit row={row} /> : <FoundFile row={row} />)}
        </ResultRows>
      )}
      {hidden > 0 && (
        <div className="search-panel-more">
          <Button small onClick={() => setPage({ answer, rows: shownRows + PAGE_ROWS })}>
            Show {Math.min(PAGE_ROWS, hidden)} more
          </Button>
          <span className="label">{hidden} left</span>
        </div>
      )}
    </div>
  );
}

/**
 * Shared by all renders, so it must not be changed. Its place below the component does no harm,
 * since it is read only once a render runs.
 */
const NONE: ReadonlySet<string> = new Set();

function Status({ answer, isLoading }: { answer: SearchAnswer; isLoading: boolean }) {
  const { error, results, total, truncated } = answer;
  // An error of the former search gives way to the note of progress as soon as the next one is
  // loading.
  if (error && !isLoading)
    return (
      <p className="search-panel-status tone" role="alert" data-tone="danger">
        {error}
      </p>
    );
  return (
    <p className="search-panel-status label" role="status">
      {isLoading ? 'Searching…' : searchSummary(results, total)}
      {!isLoading && truncated && ' · narrow the search to see the rest'}
    </p>
  );
}

function FoundFile({
  row: { relativePath, count },
}: {
  row: Extract<SearchRow, { kind: 'file' }>;
}) {
  // The rest of the path becomes the note: src/a.ts without a.ts and the slash before it leaves
  // src, and a file at the top leaves an empty note.
  const name = entryName(relativePath);
  return (
    <>
      <Caret />
      <FileIcon name={name} />
      <span className="row-title">{name}</span>
      <RowTail note={relativePath.slice(0, -name.length - 1)} tools="" end={count} />
    </>
  );
}

function Hit({ row: { line, text, highlight } }: { row: HitRow }) {
  const [start, end] = highlight;
  // A match at 60 is cut at 36 and keeps 24 characters before it; one at 48 or less keeps the
  // whole beginning. The doubled limit means that a cut always removes more than 24 characters,
  // never just a few.
  const cut = start > 2 * SHOWN_BEFORE_MATCH ? start - SHOWN_BEFORE_MATCH : 0;
  return (
    <>
      <span className="search-panel-line number">{line}</span>
      <span className="row-title code">
        {cut > 0 && '…'}
        {text.slice(cut, start)}
        <mark>{text.slice(start, end)}</mark>
        {text.slice(end)}
      </span>
    </>
  );
}
