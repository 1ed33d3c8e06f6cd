/*
 * Shows the details of the project under the launcher's cursor, with buttons to open, pin and
 * remove it. Two reads feed it: the project's metadata, which the list rows use too, and a fuller
 * snapshot with git status, commits and work items. What is known from the metadata appears first
 * and gives way to the snapshot when that arrives, while facts still unknown show an ellipsis. If
 * the folder is missing, a notice takes the place of all details. The actions are callbacks, so
 * the parent decides what they do.
 */
import type { SavedProject } from '@brenvik/shared-types';
import type { ReactNode } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Group } from '../../app/controls/Group';
import { Keys } from '../../app/controls/Keys';
import { Letter } from '../../app/controls/Letter';
import { Notice } from '../../app/controls/Notice';
import { Row } from '../../app/controls/Row';
import { Skeleton } from '../../app/controls/Skeleton';
import { Tooltip } from '../../app/controls/Tooltip';
import { counted, formatAgo, tildePath } from '../../app/format';
import { type ProjectMeta, useProjectMeta } from '../projects/projectMeta';
import { type ProjectPreviewSnapshot, useProjectPreview } from '../projects/projectPreview';
import { DEFAULT_PROJECT_ICON } from '../projects/stackIcons';
import { formatAgoLong, gitFileFlag, gitFlagLook, WORK_STATE_LABELS } from './launcherWords';

/**
 * The heading still counts all files. With 9 changed files, 6 rows are drawn and the line below
 * reads "and 3 more".
 */
const PREVIEW_FILE_ROWS = 6;
/**
 * Further items are not drawn and no line mentions them; only the count in the heading tells how
 * many there are.
 */
const PREVIEW_WORK_ROWS = 4;

interface ProjectPreviewProps {
  project: SavedProject;
  homeDir: string | undefined;
  /** The project is open in a tab. */
  isOpen: boolean;
  /**
   * Undefined reads as "Never" in the Opened fact.
   */
  lastAccessed: number | undefined;
  onOpen: () => void;
  onPin: () => void;
  onRemove: () => void;
}

export function ProjectPreview({
  project,
  homeDir,
  isOpen,
  lastAccessed,
  onOpen,
  onPin,
  onRemove,
}: ProjectPreviewProps) {
  const { path, name, pinned } = project;
  // A missing folder also turns the main button into "Try again". It still calls onOpen, and the
  // launcher reads the folder again there before it opens anything.
  const meta = useProjectMeta(path);
  // The skeleton needs both loading and no preview, so a snapshot that is already there stays
  // visible while a newer one loads.
  const { preview, loading } = useProjectPreview(path);
  // The dash means that the metadata was read and names no stack. Before that, the Stack fact
  // shows an ellipsis, although the icon already falls back to the default.
  const { icon, label: stack } = meta?.stack ?? { icon: DEFAULT_PROJECT_ICON, label: '—' };

  return (
    <aside className="card launcher-preview" aria-label={name}>
      <header>
        <img src={icon} alt="" />
        <h2 className="title" title={name} dir="auto">
          {name}
        </h2>
        {isOpen && <Chip>open</Chip>}
        <span className="label cut" title={path}>
          {tildePath(path, homeDir)}
        </span>
      </header>

      {meta?.isMissing ? (
        <Notice tone="warn">
          This folder cannot be read. It was moved or deleted, or its disk is not connected.
        </Notice>
      ) : (
        <div className="launcher-details">
          <dl>
            <Fact name="Stack">{meta ? stack : '…'}</Fact>
            <RepositoryFacts meta={meta} preview={preview} />
            <Fact name="Opened">{lastAccessed ? formatAgoLong(lastAccessed) : 'Never'}</Fact>
          </dl>
          {loading && !preview && <Skeleton />}
          {preview && <PreviewLists preview={preview} />}
        </div>
      )}

      <div className="actions">
        <Button kind="primary" onClick={onOpen}>
          {meta?.isMissing ? 'Try again' : isOpen ? 'Go to project' : 'Open'}
          <Keys>↵</Keys>
        </Button>
        <Button onClick={onPin}>{pinned ? 'Unpin' : 'Pin'}</Button>
        <Tooltip label="Remove from this list. The folder stays on disk.">
          <Button kind="quiet" onClick={onRemove}>
            Remove
          </Button>
        </Tooltip>
      </div>
    </aside>
  );
}

/**
 * A fragment and not a wrapper element, so that each dt and dd pair lies directly in the dl.
 */
const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </>
);

interface RepositoryProps {
  meta: ProjectMeta | undefined;
  preview: ProjectPreviewSnapshot | null;
}

/** The preview was read later than the row, so its values are used first. */
function RepositoryFacts({ meta, preview }: RepositoryProps) {
  const status = preview?.status;
  // Has three outcomes: a status proves a repository, otherwise the metadata decides, and
  // undefined means not known yet. Hence the strict comparison with false below; a plain falsy
  // check would call a folder "Not a git repository" while it is still being read.
  const isRepo = status ? true : meta?.isRepo;
  if (isRepo === false) return <Fact name="Branch">Not a git repository</Fact>;

  // Zero and undefined must stay apart here: zero reads "Clean", undefined shows an ellipsis.
  const changes = status?.files.length ?? meta?.dirtyCount;
  const { ahead = 0, behind = 0 } = status ?? meta ?? {};
  // A zero is falsy and drops out. Ahead 2 and behind 0 read "2 ahead", ahead 2 and behind 1 read
  // "2 ahead, 1 behind", and an empty array means up to date. The text is used only when the
  // status names an upstream.
  const distance = [ahead && `${ahead} ahead`, behind && `${behind} behind`].filter(Boolean);
  return (
    <>
      <Fact name="Branch">
        <span dir="auto">
          {status?.current || meta?.branch || (status?.detached ? 'Detached HEAD' : '…')}
        </span>
      </Fact>
      <Fact name="Changes">
        {changes === undefined ? '…' : changes === 0 ? 'Clean' : counted(changes, 'file')}
      </Fact>
      <Fact name="Remote">
        {!status ? (
          '…'
        ) : !status.tracking ? (
          'No upstream'
        ) : distance.length === 0 ? (
          `Up to date with ${status.tracking}`
        ) : (
          <span className="tone" data-tone="accent">
            {distance.join(', ')}
          </span>
        )}
      </Fact>
    </>
  );
}

/**
 * Each section is left out when it has no rows. A commit shows the first line of its message as
 * the title and the whole message as the tip. A work state without a label of its own is shown as
 * it is.
 */
function PreviewLists({ preview: { status, commits, work } }: { preview: ProjectPreviewSnapshot }) {
  // The snapshot can come without a status, and then the Changes section disappears while commits
  // and work still show.
  const files = status?.files ?? [];
  return (
    <>
      {files.length > 0 && (
        <section>
          <Group title="Changes" end={files.length} />
          {files.slice(0, PREVIEW_FILE_ROWS).map((file) => {
            // One letter stands for the two git states of the file, and the look derived from it
            // supplies the word and the colour for that letter.
            const flag = gitFileFlag(file);
            const { word, tone } = gitFlagLook(flag);
            return (
              <Row
                key={file.path}
                lead={
                  <Letter label={word} tone={tone}>
                    {flag}
                  </Letter>
                }
                title={<FilePath path={file.path} />}
                tip={file.path}
              />
            );
          })}
          {files.length > PREVIEW_FILE_ROWS && (
            <p className="label">and {files.length - PREVIEW_FILE_ROWS} more</p>
          )}
        </section>
      )}
      {commits.length > 0 && (
        <section>
          <Group title="Commits" />
          {commits.map(({ hash, message, date }) => (
            <Row
              key={hash}
              title={message.split('\n', 1)[0]}
              tip={message}
              end={formatAgo(Date.parse(date))}
            />
          ))}
        </section>
      )}
      {work.length > 0 && (
        <section>
          <Group title="Work" end={work.length} />
          {work.slice(0, PREVIEW_WORK_ROWS).map(({ id, state, title }) => (
            <Row key={id} title={title} tip={title} end={WORK_STATE_LABELS[state] ?? state} />
          ))}
        </section>
      )}
    </>
  );
}

/** A path that is too long is cut in the folder, never in the file name. */
function FilePath({ path }: { path: string }) {
  // The folder part keeps its slash: "src/app/main.ts" is cut at 8 into "src/app/" and "main.ts".
  // A slash at the end is ignored in the search, so "src/new/" gives "src/" and "new/" instead of
  // an empty name. Without any slash, -1 + 1 = 0 leaves the folder part empty.
  const cut = path.replace(/\/$/, '').lastIndexOf('/') + 1;
  return (
    <span className="launcher-path">
      <span className="cut">{path.slice(0, cut)}</span>
      <span>{path.slice(cut)}</span>
    </span>
  );
}
