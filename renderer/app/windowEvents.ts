import type { Settings } from '@brenvik/shared-types';
import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useEffectEvent } from 'react';
import { useIsCovered } from './coveredScreen';

/** A position in a file. Lines and columns count from 1. */
export interface RevealRequest {
  readonly path: string;
  readonly line: number;
  readonly column: number;
  /** The number of characters to select. */
  readonly length?: number;
}

/**
 * How the components of one page meet without knowing each other. Events never leave the page. A listener of the
 * cancelable ones may claim the event for itself, and whoever raised it learns that at once.
 */
interface WindowEvents {
  /** Use `dispatchAppCommand` and `useCommandHandlers`. */
  'brenvik:command': {
    readonly id: string;
    readonly arg?: unknown;
    readonly assistantActionId?: string;
  };
  /** Opens a file, by its absolute path, in the side panel. */
  'brenvik:file-open': { readonly path: string };
  /** A file or a folder got another path from this page, and with it what is open of it. */
  'brenvik:file-moved': { readonly from: string; readonly to: string };
  'brenvik:file-deleted': { readonly path: string };
  /** Opens the review on a changed file, named as the list of changes names it. */
  'brenvik:review-file': { readonly path: string };
  'brenvik:subagent-open': { readonly callId: string; readonly label: string };
  /** Moves the caret and the selection of the file's editor. Use `requestEditorReveal`. */
  'brenvik:editor-reveal': RevealRequest;
  /** Opens a project in the editor, and some of its files. */
  'brenvik:open-in-editor': { readonly path: string; readonly files?: readonly string[] };
  /** With the id of a pane, or on the one shown last. */
  'brenvik:open-settings': string | undefined;
  /** All of them, whenever one changes. Components take `useSettings`. */
  'brenvik:settings-changed': Settings;
  /** The text waits in the prefill store. */
  'brenvik:chat-prefill': undefined;
  /** The page has missed events of the host, because the connection was lost for a while. */
  'brenvik:host-back': undefined;
  'brenvik:close-request': undefined;
  'brenvik:surface-close-tab': undefined;
  'brenvik:panel-close-tab': undefined;
  /** To the surface of the main area: one of its panes. */
  'brenvik:pane-close': undefined;
  'brenvik:copy-request': undefined;
  'brenvik:select-all-request': undefined;
  /** An entry of the Edit menu that the browser cannot carry out in every editor. */
  'brenvik:edit-request': 'undo' | 'redo' | 'delete' | { readonly insert: string };
}

const CANCELABLE: ReadonlySet<keyof WindowEvents> = new Set([
  'brenvik:command',
  'brenvik:close-request',
  'brenvik:surface-close-tab',
  'brenvik:panel-close-tab',
  'brenvik:pane-close',
  'brenvik:copy-request',
  'brenvik:select-all-request',
  'brenvik:edit-request',
]);

type Detail<Name extends keyof WindowEvents> = undefined extends WindowEvents[Name]
  ? [detail?: WindowEvents[Name]]
  : [detail: WindowEvents[Name]];

/** Tells whether a listener has claimed the event. */
export function raiseEvent<Name extends keyof WindowEvents>(
  name: Name,
  ...[detail]: Detail<Name>
): boolean {
  const event = new CustomEvent(name, { detail, cancelable: CANCELABLE.has(name) });
  window.dispatchEvent(event);
  return event.defaultPrevented;
}

/** Claims the event: "this was for me". */
type Take = () => void;
type Listener<Name extends keyof WindowEvents> = (
  detail: WindowEvents[Name],
  take: Take,
  isTaken: boolean,
) => void;

export function onEvent<Name extends keyof WindowEvents>(
  name: Name,
  listener: Listener<Name>,
): Stop {
  const hear = (event: Event) => {
    const { detail } = event as CustomEvent<WindowEvents[Name] | null>;
    // An event without a detail carries null.
    listener(
      (detail ?? undefined) as WindowEvents[Name],
      () => event.preventDefault(),
      event.defaultPrevented,
    );
  };
  window.addEventListener(name, hear);
  return () => window.removeEventListener(name, hear);
}

/**
 * While the component is on screen; always the listener of the latest render. What can be claimed is for the screen in
 * front, so a covered one does not hear it.
 */
export function useWindowEvent<Name extends keyof WindowEvents>(
  name: Name,
  listener: Listener<Name>,
): void {
  const hear = useEffectEvent(listener);
  const isDeaf = useIsCovered() && CANCELABLE.has(name);
  useEffect(
    () => (isDeaf ? undefined : onEvent(name, (...heard) => hear(...heard))),
    [name, isDeaf],
  );
}

export const openFileInEditor = (path: string) => raiseEvent('brenvik:file-open', { path });
/** Opens a folder as a project, and some of its files by their paths inside it. */
export const openInEditor = (folder: WindowEvents['brenvik:open-in-editor']) =>
  raiseEvent('brenvik:open-in-editor', folder);
export const openReviewFile = (path: string) => raiseEvent('brenvik:review-file', { path });
export const openSubagent = (callId: string, label: string) =>
  raiseEvent('brenvik:subagent-open', { callId, label });

/** The settings screen, on that pane when one is given. */
export const openSettings = (pane?: string) => raiseEvent('brenvik:open-settings', pane);
