import type { Stop } from '@brenvik/shared-types/stop';
import type { editor } from 'monaco-editor/editor';
import { useEffect, useEffectEvent, useRef } from 'react';
import { useSettings } from '../../app/settings';
import { giveMenu } from './editorMenu';
import { chosenOptions, EDITOR_OPTIONS, type EditorOptions } from './editorOptions';
import { type Monaco, monaco } from './monaco';
import { type EditorText, holdText } from './sharedTexts';
import { useEditMenu } from './useEditMenu';
import './EditorHost.css';

export type Editor = editor.IStandaloneCodeEditor;

/** What it returns runs before the editor goes. */
export type OnMount<Kind> = (instance: Kind, api: Monaco) => Stop | undefined;

export interface CodeEditorProps {
  /** All editors of a path share its text and its undo history. */
  readonly path: string;
  /** How the text begins, where no other editor shows it. */
  readonly text: string;
  /** What the editor is called for those who do not see it. */
  readonly label: string;
  /** What differs from `EDITOR_OPTIONS` and from what the user chose; it may change at any time. */
  readonly options?: EditorOptions;
  readonly onMount?: OnMount<Editor>;
  /** With every key. Read the text only when you need it: a long one takes its time. */
  readonly onChange?: (text: EditorText) => void;
}

/** Such as packed scripts and data. The browser's own way of typing copies the whole line with every key. */
const hasLongLines = (text: EditorText) => text.getValueLength() / text.getLineCount() > 10_000;

export function CodeEditor({ path, text, label, options, onMount, onChange }: CodeEditorProps) {
  const place = useRef<HTMLDivElement>(null);
  const shown = useRef<Editor>(undefined);
  const begin = useEffectEvent(() => text);
  const chosen = chosenOptions(useSettings().settings);
  const allOptions = { ...EDITOR_OPTIONS, ...chosen, ariaLabel: label, ...options };
  const firstOptions = useEffectEvent(() => allOptions);
  const mount = useEffectEvent((instance: Editor) => onMount?.(instance, monaco));
  const change = useEffectEvent((changed: EditorText) => onChange?.(changed));

  useEffect(() => {
    if (!place.current) return;
    const held = holdText(path, begin());
    const instance = monaco.editor.create(place.current, {
      ...firstOptions(),
      ...(hasLongLines(held.text) && { editContext: false }),
      model: held.text,
    });
    shown.current = instance;
    const listening = held.text.onDidChangeContent(() => change(held.text));
    giveMenu(instance);
    const leave = mount(instance);
    return () => {
      leave?.();
      listening.dispose();
      instance.dispose();
      held.release();
    };
  }, [path]);

  useEditMenu(() => (shown.current ? [shown.current] : []));

  const optionsNow = JSON.stringify(allOptions);
  useEffect(() => shown.current?.updateOptions(JSON.parse(optionsNow)), [optionsNow]);

  return <div ref={place} className="editor-host" />;
}
