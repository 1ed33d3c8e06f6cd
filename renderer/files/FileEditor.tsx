/*
 * Shows one text file with its save state, the question about a conflict on disk, and a restart
 * button for a language server that failed. Text and edits belong to the open file that
 * `useOpenFile` returns; this component draws its state and asks it to save. The mounted editor is
 * held in a ref: a request to reveal a place goes straight to it, or is taken up when the editor
 * mounts.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { useCommandHandlers } from '../app/commandBus';
import { Button } from '../app/controls/Button';
import { Failure } from '../app/controls/Failure';
import { Loading } from '../app/controls/Loading';
import { Notice } from '../app/controls/Notice';
import { formatShortcut, matchesShortcut } from '../app/shortcuts';
import type { RevealRequest } from '../app/windowEvents';
import type { Editor } from './editor/CodeEditor';
import { DiskConflictNotice } from './editor/DiskConflictNotice';
import { EditorHost } from './editor/EditorHost';
import { languageOf } from './editor/editorLanguage';
import type { EditorOptions } from './editor/editorOptions';
import { restartLanguageServer, useFailedLanguageServer } from './editor/languageStatus';
import type { FileState } from './editor/openFiles';
import { onEditorReveal, takePendingReveal } from './editor/revealRequests';
import { useLanguageHelp } from './editor/useLanguageHelp';
import { useOpenFile } from './editor/useOpenFile';
import type { FileEditorProps } from './props';
import './FileEditor.css';

const SAVE = 'Mod+S';
const OPTIONS: EditorOptions = { renderLineHighlight: 'all' };

/**
 * The order decides when several hold. A file that was deleted while it had edits says 'Unsaved',
 * and 'Saved' appears only when nothing newer has to be told.
 */
function stateText({ isSaving, isUnsaved, isGone, wasSaved }: FileState): string {
  if (isSaving) return 'Saving…';
  if (isUnsaved) return 'Unsaved';
  if (isGone) return 'Deleted on disk';
  return wasSaved ? 'Saved' : 'No changes';
}

/** One text file of a project. */
export function FileEditor({ path, projectPath, label, active, onDirtyChange }: FileEditorProps) {
  const opened = useOpenFile(path, projectPath, active);
  useLanguageHelp(opened?.state.text, path, projectPath, active);
  const failedServer = useFailedLanguageServer(projectPath);
  const editor = useRef<Editor>(undefined);
  const isUnsaved = opened?.state.isUnsaved ?? false;
  // Keeps the callback out of the effect's dependencies. A parent may pass a new function on each
  // render, and the effect still runs only on mount and when `isUnsaved` changes.
  const tellDirty = useEffectEvent(onDirtyChange);
  useEffect(() => tellDirty(isUnsaved), [isUnsaved]);

  const save = () => void opened?.file.save();
  // Several editors can be mounted at once with all but one hidden, so the command is left to the
  // active one.
  useCommandHandlers({ 'editor.save': active ? save : undefined });

  // Without an editor the request is not taken and stays for `mount`. With one it is taken, so
  // that a later mount does not jump there again. Column 2 with length 2 selects up to column 4;
  // without a length just the caret is placed.
  function reveal({ line, column, length = 0 }: RevealRequest) {
    const shown = editor.current;
    if (!shown) return;
    takePendingReveal(path);
    shown.revealLineInCenter(line);
    shown.setSelection({
      startLineNumber: line,
      startColumn: column,
      endLineNumber: line,
      endColumn: column + length,
    });
    shown.focus();
  }
  // Each mounted editor hears each request and picks out those for its own path. The effect event
  // sees the current path, so one subscription is enough.
  const hearReveal = useEffectEvent((request: RevealRequest) => {
    if (request.path === path) reveal(request);
  });
  useEffect(() => onEditorReveal((request) => hearReveal(request)), []);

  function mount(shown: Editor) {
    // Has to come before `reveal`, which reads the ref.
    editor.current = shown;
    const pending = takePendingReveal(path);
    if (pending) reveal(pending);
    return () => {
      editor.current = undefined;
    };
  }

  /** The button that was pressed goes away with its question. */
  const settle = (choice: () => void) => () => {
    choice();
    // Focus would otherwise be lost with the removed button, and typing would go nowhere.
    editor.current?.focus();
  };

  // These returns stand below the hooks, which React needs called in the same order on every
  // render. The error is checked first, or a file that could not be read would go on saying that
  // it opens.
  if (opened?.state.readError) return <Failure>{opened.state.readError}</Failure>;
  if (!opened?.state.text) return <Loading>Opening {label}…</Loading>;
  const { file, state } = opened;
  return (
    <section
      className="file-editor"
      aria-label={label}
      onKeyDown={(event) => {
        // Heard on the section, so the keys also work while a button in it has the focus. The
        // browser's own save is held back.
        if (!matchesShortcut(event, SAVE)) return;
        event.preventDefault();
        save();
      }}
    >
      {state.saveError && state.diskConflict === undefined && (
        <Notice tone="danger" onDismiss={settle(() => file.dismissSaveError())}>
          {state.saveError}
        </Notice>
      )}
      <DiskConflictNotice {...{ file, state }} onSettled={() => editor.current?.focus()} />
      <EditorHost path={path} text="" label={label} options={OPTIONS} onMount={mount} />
      <footer>
        <span className="cut" title={path}>
          {label}
        </span>
        {failedServer && languageOf(path) && (
          <Button
            small
            kind="quiet"
            icon="refresh"
            title={failedServer.error}
            onClick={() => void restartLanguageServer(failedServer)}
          >
            Restart {failedServer.languageId === 'vue' ? 'Vue' : 'TypeScript'}
          </Button>
        )}
        <span role="status">{stateText(state)}</span>
        <Button
          small
          kind="quiet"
          busy={state.isSaving}
          unavailable={!state.isUnsaved && !state.isGone && 'There is nothing to save'}
          onClick={save}
        >
          Save {formatShortcut(SAVE)}
        </Button>
      </footer>
    </section>
  );
}
