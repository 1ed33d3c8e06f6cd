import type { ContextMenuItem } from './requests/menu';

/** A folder of this computer, for a page to choose in. The desktop process lists the next one. */
export interface FileListing {
  readonly title: string;
  readonly button: string;
  readonly kind: 'openFile' | 'openFolder' | 'newFolder' | 'save';
  readonly many: boolean;
  readonly folder: string;
  readonly folders: readonly string[];
  readonly files: readonly string[];
  /** The proposed name of what is saved or created. */
  readonly name: string;
  readonly problem: string;
}
/** Another folder to look into, or the chosen names in this one. */
export type FileChoice = { readonly go: string } | { readonly names: readonly string[] } | null;

export interface Question {
  readonly title: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  /** The button that Escape and closing stand for. */
  readonly cancel: number;
  /** The first button loses something for good, so the safe answer has the focus. */
  readonly danger?: boolean;
}

/** What the desktop process asks of the user through a page, by the name of the event in which the page hears of it. */
export interface PageRequests {
  readonly 'brenvik:context-menu': { request: readonly ContextMenuItem[]; answer: string };
  readonly 'brenvik:files': { request: FileListing; answer: FileChoice };
  readonly 'brenvik:question': { request: Question; answer: number };
}
export type PageRequest = keyof PageRequests;

/** The detail of such an event. `null`: the user chose nothing. */
export interface PageRequestDetail<K extends PageRequest> {
  readonly request: PageRequests[K]['request'];
  readonly answer: (answer: PageRequests[K]['answer'] | null) => void;
}
