/*
 * Edits a conflicted text file in place until no conflict blocks are left, then saves and stages
 * it. `MergeText` opens the file and waits for its text; `OpenMergeText` does the work, so its
 * hooks can count on both being there. Blocks are derived from the text by `useMergeText`, and the
 * bars, colours, counter and status line all follow from them. `conflict` carries the pending work
 * and the error that are shared with the other screens. Saving and staging are separate steps: a
 * saved file stays conflicted until it is marked resolved.
 */
import { failure } from '@brenvik/shared-types';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { useCommandHandlers } from '../../app/commandBus';
import { Button } from '../../app/controls/Button';
import { Failure } from '../../app/controls/Failure';
import { IconButton } from '../../app/controls/IconButton';
import { Loading } from '../../app/controls/Loading';
import { Menu } from '../../app/controls/Menu';
import { Notice } from '../../app/controls/Notice';
import { counted } from '../../app/format';
import { isFocusLost } from '../../app/isFocusLost';
import { matchesShortcut } from '../../app/shortcuts';
import type { Editor } from '../editor/CodeEditor';
import { DiskConflictNotice } from '../editor/DiskConflictNotice';
import { EditorHost } from '../editor/EditorHost';
import type { Monaco } from '../editor/monaco';
import type { FileState, OpenFile } from '../editor/openFiles';
import type { EditorText } from '../editor/sharedTexts';
import { useOpenFile } from '../editor/useOpenFile';
import type { MergeEditorProps } from '../props';
import { InlineQuestion } from '../review/InlineQuestion';
import { BlockBars } from './BlockBars';
import { blockDecorations } from './blockDecorations';
import { blockIndexAtLine, parseConflictBlocks } from './conflictBlocks';
import { hideMarkerProblems } from './hideMarkerProblems';
import { ConflictError, MergeContext, MergeHead } from './MergeParts';
import { type MergeSides, sideLabel } from './mergeSides';
import type { Conflict } from './useConflict';
import { type MergeTextActions, useMergeText } from './useMergeText';

const REFUSED = 'git would not stage the file.';
/**
 * Shown when a save is refused without an error of its own.
 */
const CHANGED_ON_DISK = 'Choose first which version of the file stays.';

interface MergeTextProps extends MergeEditorProps {
  conflict: Conflict;
  sides: MergeSides;
  openFile: () => void;
}

/** The file with git's markers, to be settled block by block or by hand. */
export function MergeText(props: MergeTextProps) {
  const { cwd, path, active, onDirtyChange } = props;
  const opened = useOpenFile(`${cwd}/${path}`, cwd, active);
  const isUnsaved = opened?.state.isUnsaved ?? false;
  const tellDirty = useEffectEvent(onDirtyChange);
  // The effect event reads the newest `onDirtyChange`, so a parent that passes a new function on
  // each render does not cause another report.
  useEffect(() => tellDirty(isUnsaved), [isUnsaved]);

  if (opened?.state.readError) return <Failure>{opened.state.readError}</Failure>;
  // The fallback to an empty object lets one test below cover a file that is not open yet as well
  // as one whose text has not arrived.
  const { file, state } = opened ?? {};
  if (!file || !state?.text) return <Loading>Reading the conflict…</Loading>;
  return <OpenMergeText {...props} {...{ file, state }} text={state.text} />;
}

interface OpenMergeTextProps extends MergeTextProps {
  file: OpenFile;
  state: FileState;
  text: EditorText;
}

function OpenMergeText(props: OpenMergeTextProps) {
  const { cwd, path, active, conflict, sides, file, state, text, openFile } = props;
  const { busy, run, setError, setBusy } = conflict;
  const merging = useMergeText(text, path, conflict);
  const { blocks, malformed } = merging;
  const [editor, setEditor] = useState<Editor>();
  const [chosen, setChosen] = useState(0);
  // Blocks disappear as they are resolved, so the chosen index is clamped instead of corrected.
  // With `chosen` 2 and two blocks left it gives 1; with none left, -1 is raised to 0. After a
  // block in the middle is resolved, the same index points at the one that followed it.
  const current = Math.max(Math.min(chosen, blocks.length - 1), 0);
  const [isAsking, setAsking] = useState(false);
  const [info, setInfo] = useState<string>();

  // A repository may give its markers another length; the host writes them as editors know them.
  const { mergedContent = '' } = conflict.content ?? {};
  useEffect(() => {
    const hasBlocks = (content: string) => parseConflictBlocks(content).blocks.length > 0;
    // What the user has resolved and not saved yet has no markers either.
    if (file.state.isUnsaved) return;
    // The text is replaced only when it shows no block and the host's version does. Otherwise
    // markers that already parse, and any resolution written between them, would be overwritten.
    if (mergedContent && !hasBlocks(text.getValue()) && hasBlocks(mergedContent))
      text.setValue(mergedContent);
  }, [file, text, mergedContent]);

  const decorations = useRef<ReturnType<Editor['createDecorationsCollection']>>(undefined);
  // One collection serves an editor for its whole life, and `set` replaces what it held before, so
  // no colours of resolved blocks are left behind.
  useEffect(() => {
    if (!editor) return;
    decorations.current ??= editor.createDecorationsCollection();
    decorations.current.set(blockDecorations(blocks, current));
  }, [editor, blocks, current]);

  useEffect(() => {
    // The row or the button that led here is gone.
    if (active && editor && isFocusLost()) editor.focus();
  }, [active, editor]);

  // Wraps around at both ends: with three blocks, 3 leads to 0 and -1 to 2. Without blocks the
  // remainder is NaN, the lookup finds nothing and the call does nothing.
  function goTo(place: number) {
    const block = blocks[(place + blocks.length) % blocks.length];
    if (!block || !editor) return;
    setChosen(blocks.indexOf(block));
    editor.revealLineInCenter(block.startLine + 1);
    // Moving the cursor also fires the listener set in `mount`, which looks the block up again
    // from the cursor's line.
    editor.setPosition({ lineNumber: block.oursStart + 1, column: 1 });
    editor.focus();
  }

  // Writes the file without staging it. Shortcuts and commands reach this even while the button is
  // disabled, so it makes the same checks itself. A successful save also clears an earlier error.
  async function save() {
    if (busy || !state.isUnsaved) return;
    setBusy('saving');
    const isWritten = await file.save();
    setBusy(undefined);
    setError(isWritten ? undefined : file.state.saveError);
    if (isWritten) setInfo('Saved. The file stays conflicted in git until it is marked resolved.');
  }
  // Refuses while a block is left. Markers that form no block need consent: the first call opens
  // the question, and its confirmation calls again with `isSure`. Other callers must pass no
  // argument, since a click event handed through would count as consent.
  async function markResolved(isSure = false) {
    if (busy || blocks.length > 0) return;
    if (malformed && !isSure) return setAsking(true);
    setAsking(false);
    await run(
      'marking',
      async () => {
        // Saved first: what somebody else wrote meanwhile is not overwritten, and no unsaved edits stay behind.
        if (!(await file.save())) return failure(file.state.saveError ?? CHANGED_ON_DISK);
        // `file.content` is read after the save has finished, so the call gets the content as it
        // stands then.
        return ask(bridge.git?.markResolved(cwd, path, file.content), REFUSED);
      },
      REFUSED,
      { resolves: true },
    );
  }
  // Fetches the conflict anew before anything is touched, so a failed read leaves the user's text,
  // selected block and notice as they were.
  async function reset() {
    const refused = 'Could not re-read the conflict.';
    const answer = await ask(bridge.git?.getConflictContent(cwd, path), refused);
    if (!answer.success) return setError(answer.error || refused);
    file.loadDiskText(answer.content.mergedContent);
    setChosen(0);
    setInfo(undefined);
  }
  // Only the active tab registers, so an inactive merge tab does not handle the save command.
  useCommandHandlers({ 'editor.save': active ? save : undefined });

  // The listener is attached once per editor, yet has to search the current blocks; the effect
  // event gives it those. A cursor outside every block leaves the last choice standing.
  const follow = useEffectEvent((line: number) => {
    const place = blockIndexAtLine(blocks, line);
    if (place >= 0) setChosen(place);
  });
  // Returns the cleanup for this editor: it stops the listener, shows the marker problems again
  // and drops the references. The decorations ref has to be emptied, or the next editor would
  // write into a collection that belongs to the old one.
  function mount(shown: Editor, monaco: Monaco) {
    setEditor(shown);
    const showMarkerProblems = hideMarkerProblems(monaco, text);
    // Parsed straight from the text, so the first conflict is in view even if the file's blocks
    // have not been rendered yet.
    const [first] = parseConflictBlocks(text.getValue()).blocks;
    if (first) shown.revealLineInCenter(first.startLine + 1);
    const listening = shown.onDidChangeCursorPosition(({ position }) =>
      follow(position.lineNumber - 1),
    );
    return () => {
      listening.dispose();
      showMarkerProblems();
      setEditor(undefined);
      decorations.current = undefined;
    };
  }
  // Both F7 entries pass an index that may lie one step outside the list, which `goTo` wraps.
  const keys: readonly (readonly [string, () => void])[] = [
    ['Mod+S', save],
    ['Mod+Enter', markResolved],
    ['F7', () => goTo(current + 1)],
    ['Shift+F7', () => goTo(current - 1)],
  ];

  const word = { ours: sideLabel(sides.ours).short, theirs: sideLabel(sides.theirs).short };
  // The bulk actions need at least one block and no other work in progress.
  const unavailable = busy !== undefined || blocks.length === 0;
  return (
    <div
      className="merge-editor"
      onKeyDownCapture={(event) => {
        // The editor has meanings of its own for some of them.
        const key = keys.find(([shortcut]) => matchesShortcut(event, shortcut));
        // Keys without an entry go on to the editor. A match is stopped in the capture phase,
        // before the editor's own handlers get it.
        if (!key) return;
        event.preventDefault();
        event.stopPropagation();
        key[1]();
      }}
    >
      <MergeHead path={path}>
        {blocks.length > 0 && (
          <>
            <span className="label" aria-live="polite">
              {current + 1} of {blocks.length}
            </span>
            <IconButton
              icon="up"
              label="Previous conflict"
              keys="⇧F7"
              small
              onClick={() => goTo(current - 1)}
            />
            <IconButton
              icon="down"
              label="Next conflict"
              keys="F7"
              small
              onClick={() => goTo(current + 1)}
            />
          </>
        )}
        <Menu
          align="end"
          trigger={<IconButton icon="more" label="More actions" small />}
          items={[
            {
              label: `Keep all ${word.ours.toLowerCase()}`,
              disabled: unavailable,
              onSelect: () => merging.resolveAll('ours'),
            },
            {
              label: `Take all ${word.theirs.toLowerCase()}`,
              disabled: unavailable,
              onSelect: () => merging.resolveAll('theirs'),
            },
            {
              label: 'Resolve all with AI',
              icon: 'star',
              disabled: unavailable,
              onSelect: merging.resolveAllWithAi,
            },
            'line',
            { label: 'Reset to git’s version', disabled: busy !== undefined, onSelect: reset },
            { label: 'Open in editor', onSelect: openFile },
          ]}
        />
      </MergeHead>
      <MergeContext sides={sides} />
      <DiskConflictNotice {...{ file, state }} meanwhile="while you were resolving it" />
      <ConflictError conflict={conflict} />
      {info && !conflict.error && <Notice onDismiss={() => setInfo(undefined)}>{info}</Notice>}
      <EditorHost
        path={`${cwd}/${path}`}
        text=""
        label={path}
        options={{ readOnly: busy === 'ai-all', overviewRulerLanes: 1 }}
        onMount={mount}
      />
      {editor && (
        <BlockBars
          {...{ editor, blocks, current, sides, busy }}
          onResolve={merging.resolve}
          onAskAi={merging.resolveWithAi}
        />
      )}
      <footer>
        {isAsking ? (
          <InlineQuestion
            label="Stray markers"
            action="Mark resolved"
            busy={busy === 'marking' && 'Staging…'}
            onConfirm={() => markResolved(true)}
            onCancel={() => setAsking(false)}
          >
            Stray markers in the file. Stage it anyway?
          </InlineQuestion>
        ) : (
          <>
            <span role="status">{statusText(merging, busy, state.isUnsaved)}</span>
            {busy === 'ai-all' ? (
              <Button small onClick={merging.stopAi}>
                Stop
              </Button>
            ) : (
              <>
                <Button
                  small
                  title="Write the file without staging it"
                  disabled={!state.isUnsaved || busy !== undefined}
                  onClick={save}
                >
                  Save
                </Button>
                <Button
                  small
                  kind="primary"
                  busy={busy === 'marking' && 'Staging…'}
                  unavailable={blocks.length > 0 && `${counted(blocks.length, 'conflict')} left`}
                  onClick={() => markResolved()}
                >
                  Mark resolved
                </Button>
              </>
            )}
          </>
        )}
      </footer>
    </div>
  );
}

/**
 * The first match wins, so pending work hides what is left, and blocks hide stray markers. The two
 * 'Resolved' texts appear only when neither remains.
 */
function statusText(
  { blocks, malformed, progress }: MergeTextActions,
  busy: Conflict['busy'],
  isUnsaved: boolean,
): string {
  if (busy === 'saving') return 'Saving…';
  if (busy === 'marking') return 'Staging…';
  // `done` counts finished blocks, so the one being worked on is one further: 0 of 3 reads '1 of
  // 3'. The minimum keeps 3 of 3 from reading '4 of 3'.
  if (progress)
    return `AI resolving ${Math.min(progress.done + 1, progress.total)} of ${progress.total}…`;
  if (busy === 'ai') return 'Asking the model…';
  if (blocks.length > 0) return `${counted(blocks.length, 'conflict')} left`;
  if (malformed) return 'Stray markers remain';
  return isUnsaved ? 'Resolved — unsaved' : 'Resolved — not yet staged';
}
