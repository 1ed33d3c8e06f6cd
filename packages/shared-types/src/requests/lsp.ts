/*
 * Declares how pages talk to language servers, in two families with different shapes. The
 * "lsp:volar" channels take separate arguments and name a server by project path alone, while most
 * "lsp:ts" channels take one record and need the language id too. The "lsp:status" channels
 * address a server by its key instead, which a caller gets from a status entry. The list at the
 * end repeats each signature as kinds that can be checked at run time, so a changed signature
 * needs a change in both places.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/**
 * The part shared by the "lsp:ts" document requests. Opening adds the text, changing adds version
 * and text, and asking for a definition adds a line and character, each through an intersection in
 * LspRequests.
 */
export interface LspDocument {
  readonly projectPath: string;
  readonly languageId: string;
  readonly uri: string;
}
export interface LspCall {
  readonly projectPath: string;
  readonly languageId: string;
  readonly method: string;
  /**
   * Left as unknown because its shape depends on the method. Whoever reads it has to narrow it
   * first.
   */
  readonly params?: unknown;
}
/**
 * The same shape answers "lsp:status:list" and arrives with "lsp:status:onUpdate", so a page can
 * load the list once and then replace entries by key.
 */
export interface LspServerStatus {
  readonly key: string;
  readonly projectPath: string;
  readonly languageId: string;
  readonly state: 'starting' | 'running' | 'stopped' | 'failed';
  readonly error?: string;
}
/** A position in a file as in the language server protocol: lines and characters start at 0. */
export interface LspLocation {
  readonly uri: string;
  readonly range: {
    readonly start: { readonly line: number; readonly character: number };
    readonly end: { readonly line: number; readonly character: number };
  };
}

/**
 * Both change requests carry a version and a text but no range, so there is no field with which a
 * caller could mark a text as a partial edit.
 */
export interface LspRequests {
  'lsp:getTsConfig': (projectPath: string) => Readonly<Record<string, unknown>> | null;
  'lsp:hasVueFiles': (projectPath: string) => boolean;

  'lsp:volar:start': (projectPath: string) => Result;
  'lsp:volar:stop': (projectPath: string) => void;
  'lsp:volar:isRunning': (projectPath: string) => boolean;
  'lsp:volar:request': (projectPath: string, method: string, params?: unknown) => unknown;
  'lsp:volar:openDocument': (
    projectPath: string,
    uri: string,
    languageId: string,
    text: string,
  ) => void;
  'lsp:volar:changeDocument': (
    projectPath: string,
    uri: string,
    version: number,
    text: string,
  ) => void;
  'lsp:volar:closeDocument': (projectPath: string, uri: string) => void;

  'lsp:ts:start': (projectPath: string, languageId: string) => Result;
  'lsp:ts:stop': (projectPath: string, languageId: string) => void;
  'lsp:ts:isRunning': (projectPath: string, languageId: string) => boolean;
  'lsp:ts:request': (request: LspCall) => unknown;
  'lsp:ts:openDocument': (request: LspDocument & { readonly text: string }) => void;
  'lsp:ts:changeDocument': (
    request: LspDocument & { readonly version: number; readonly text: string },
  ) => void;
  'lsp:ts:closeDocument': (request: LspDocument) => void;
  'lsp:ts:getDefinition': (
    request: LspDocument & { readonly line: number; readonly character: number },
  ) => readonly LspLocation[];

  'lsp:status:list': () => readonly LspServerStatus[];
  'lsp:status:restart': (key: string) => Result;
  'lsp:status:logs': (key: string, lines?: number) => readonly string[];
}
/**
 * Each value is a tuple that stands for the listener's arguments. Both events carry a single
 * object, which names its project and language, so a listener can sort out what concerns it.
 */
export interface LspEvents {
  'lsp:ts:diagnostics': [
    event: {
      readonly projectPath: string;
      readonly languageId: string;
      readonly uri: string;
      readonly diagnostics: readonly unknown[];
    },
  ];
  'lsp:status:onUpdate': [status: LspServerStatus];
}

/**
 * A record is described only as a whole, so the fields of LspCall or LspDocument do not appear
 * here. The params of "lsp:volar:request" are optional in the type but have the kind any, without
 * "?", so givenArguments leaves a null there as null. For "lsp:status:logs" a null line count does
 * become undefined.
 */
export const lspArguments: ArgumentKinds<LspRequests> = {
  'lsp:getTsConfig': ['text'],
  'lsp:hasVueFiles': ['text'],
  'lsp:volar:start': ['text'],
  'lsp:volar:stop': ['text'],
  'lsp:volar:isRunning': ['text'],
  'lsp:volar:request': ['text', 'text', 'any'],
  'lsp:volar:openDocument': ['text', 'text', 'text', 'text'],
  'lsp:volar:changeDocument': ['text', 'text', 'number', 'text'],
  'lsp:volar:closeDocument': ['text', 'text'],
  'lsp:ts:start': ['text', 'text'],
  'lsp:ts:stop': ['text', 'text'],
  'lsp:ts:isRunning': ['text', 'text'],
  'lsp:ts:request': ['record'],
  'lsp:ts:openDocument': ['record'],
  'lsp:ts:changeDocument': ['record'],
  'lsp:ts:closeDocument': ['record'],
  'lsp:ts:getDefinition': ['record'],
  'lsp:status:list': [],
  'lsp:status:restart': ['text'],
  'lsp:status:logs': ['text', 'number?'],
};
