/*
 * Shows two texts and their differences in one Monaco diff editor, which lives as long as the
 * component. A second effect makes the two texts and hands them to that editor, again whenever the
 * path, a text or `editable` changes. React runs effects in the order they are written, so the one
 * that creates the editor must stay first: the others reach it through `shown`. What is typed into
 * the new text goes to onChange.
 */
import type { editor } from 'monaco-editor/editor';
import { useEffect, useEffectEvent, useRef } from 'react';
import type { OnMount } from './CodeEditor';
import { giveMenu } from './editorMenu';
import { EDITOR_OPTIONS } from './editorOptions';
import { monaco } from './monaco';
import { createText, type EditorText, holdText } from './sharedTexts';
import { useEditMenu } from './useEditMenu';
import './EditorHost.css';

export interface DiffEditorProps {
  /** Names the language; the new text of an editable diff is the one that all editors of this path share. */
  readonly path: string;
  readonly original: string;
  readonly modified: string;
  readonly label: string;
  /** Both versions in one column, as on a narrow screen. */
  readonly inline?: boolean;
  readonly editable?: boolean;
  readonly options?: editor.IStandaloneDiffEditorConstructionOptions;
  readonly onMount?: OnMount<editor.IStandaloneDiffEditor>;
  /** With every key in the new text. */
  readonly onChange?: (text: EditorText) => void;
}

const DIFF_OPTIONS = {
  ...EDITOR_OPTIONS,
  fontSize: 13,
  padding: { top: 10, bottom: 14 },
  originalEditable: false,
  renderOverviewRuler: false,
  renderMarginRevertIcon: false,
  renderGutterMenu: false,
  // The layout is the owner's choice.
  useInlineViewWhenSpaceIsLimited: false,
} as const satisfies editor.IStandaloneDiffEditorConstructionOptions;

export function DiffEditor({
  path,
  original,
  modified,
  label,
  inline = false,
  editable = false,
  options,
  onMount,
  onChange,
}: DiffEditorProps) {
  const place = useRef<HTMLDivElement>(null);
  const shown = useRef<editor.IStandaloneDiffEditor>(undefined);
  // `options` is spread last, so a value in it wins even over what `inline` and `editable` set.
  const allOptions = {
    ...DIFF_OPTIONS,
    renderSideBySide: !inline,
    readOnly: !editable,
    originalAriaLabel: `${label}, before`,
    modifiedAriaLabel: `${label}, after`,
    ...options,
  };
  // These effect events read the props of the latest render, so the effects that use them need not
  // run again when a callback or an option changes.
  const firstOptions = useEffectEvent(() => allOptions);
  const mount = useEffectEvent((instance: editor.IStandaloneDiffEditor) =>
    onMount?.(instance, monaco),
  );
  const change = useEffectEvent((changed: EditorText) => onChange?.(changed));

  useEffect(() => {
    if (!place.current) return;
    const instance = monaco.editor.createDiffEditor(place.current, firstOptions());
    shown.current = instance;
    giveMenu(instance.getOriginalEditor());
    giveMenu(instance.getModifiedEditor());
    const leave = mount(instance);
    return () => {
      leave?.();
      // When the component goes, React cleans up its effects in their order, so this comes before
      // the cleanup of the texts. With `shown` empty, the setModel(null) there is skipped and does
      // not reach a disposed editor.
      shown.current = undefined;
      instance.dispose();
    };
  }, []);

  useEffect(() => {
    const before = createText(original, path);
    // An editable diff joins the shared text of its path, where `modified` counts only if no other
    // editor holds it yet. A read-only one gets a text of its own and shows exactly `modified`,
    // whatever is being typed elsewhere.
    const after = editable ? holdText(path, modified) : ownText(createText(modified, path));
    const listening = after.text.onDidChangeContent(() => change(after.text));
    shown.current?.setModel({ original: before, modified: after.text });
    return () => {
      // An editor must not keep texts that are gone.
      shown.current?.setModel(null);
      listening.dispose();
      before.dispose();
      after.release();
    };
  }, [path, original, modified, editable]);

  useEditMenu(() => {
    const diff = shown.current;
    return diff ? [diff.getModifiedEditor(), diff.getOriginalEditor()] : [];
  });

  // The options are a new object with every render, but their string changes only with their
  // content, so the editor is not updated for nothing. Functions and undefined values do not
  // survive the way through JSON.
  const optionsNow = JSON.stringify(allOptions);
  useEffect(() => shown.current?.updateOptions(JSON.parse(optionsNow)), [optionsNow]);

  return <div ref={place} className="editor-host" />;
}

/**
 * Gives a private text the same `release` that a held one has, so one cleanup serves both.
 */
const ownText = (text: EditorText) => ({ text, release: () => text.dispose() });
