/*
 * Colours code in a worker, beside the page's own thread. Each request gets one answer with the
 * same id, by which the sender finds who is waiting. The highlighter's markup ends here:
 * readCodeRuns turns it into pieces of text with colour names before anything is posted.
 */
import type { LanguageFn } from 'highlight.js';
import highlighter from 'highlight.js/lib/core';
import bash from 'highlight.js/lib/languages/bash';
import css from 'highlight.js/lib/languages/css';
import diff from 'highlight.js/lib/languages/diff';
import go from 'highlight.js/lib/languages/go';
import java from 'highlight.js/lib/languages/java';
import javascript from 'highlight.js/lib/languages/javascript';
import json from 'highlight.js/lib/languages/json';
import markdown from 'highlight.js/lib/languages/markdown';
import python from 'highlight.js/lib/languages/python';
import rust from 'highlight.js/lib/languages/rust';
import sql from 'highlight.js/lib/languages/sql';
import swift from 'highlight.js/lib/languages/swift';
import typescript from 'highlight.js/lib/languages/typescript';
import xml from 'highlight.js/lib/languages/xml';
import yaml from 'highlight.js/lib/languages/yaml';
import { type CodeRun, readCodeRuns } from './codeColors';

export interface HighlightRequest {
  readonly id: number;
  readonly code: string;
  readonly language: string;
}
export interface HighlightAnswer {
  readonly id: number;
  /** Missing for a language that is not known. */
  readonly runs?: readonly CodeRun[];
}

/**
 * The keys are the names to register. The highlighter also knows each grammar's aliases, so "ts"
 * and "html" need no entry.
 */
const LANGUAGES: Readonly<Record<string, LanguageFn>> = {
  ...{ bash, css, diff, go, java, javascript, json, markdown, python, rust, sql, swift },
  ...{ typescript, xml, yaml },
};
for (const [name, language] of Object.entries(LANGUAGES))
  highlighter.registerLanguage(name, language);

/**
 * An unknown language is asked for first, because `highlight` throws on one. With
 * `ignoreIllegals`, code that breaks its grammar still gets colours.
 */
function highlight(code: string, language: string): readonly CodeRun[] | undefined {
  if (!highlighter.getLanguage(language)) return undefined;
  return readCodeRuns(highlighter.highlight(code, { language, ignoreIllegals: true }).value);
}

self.onmessage = ({ data }: MessageEvent<HighlightRequest>) => {
  // An unknown language is answered too, without runs; otherwise the sender's promise would stay
  // open.
  const answer: HighlightAnswer = { id: data.id, runs: highlight(data.code, data.language) };
  self.postMessage(answer);
};
