/*
 * Declares the requests around a project's notes: reading and writing them, searching, learning,
 * archiving and maintenance. Nearly all of them begin with the project path, and a note is then
 * named by its slug within that project. Lists and searches return summaries, and the body comes
 * only from reading a single note. Longer work such as learning is followed through an event,
 * while a change to the notes is announced by project path alone.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/**
 * A closed set for the compiler only. The argument list describes a note as a record, so it does
 * not state that the type of a received note is one of these.
 */
export type NoteType = 'decision' | 'gotcha' | 'convention' | 'insight';
/**
 * What lists and searches return. It has neither body nor tags; those need "memory:read" with the
 * slug.
 */
export interface NoteSummary {
  readonly slug: string;
  readonly title: string;
  readonly type: NoteType;
  readonly sourceAgent: string;
  /** ISO 8601 in UTC, so that texts sort by time. */
  readonly updatedAt: string;
  /** The slug of the note that replaces this one. */
  readonly supersededBy?: string;
}
/**
 * The slug stands beside the frontmatter and is taken out of it by Omit, so that it exists in one
 * place only. The other summary fields are shared, and a field added to NoteSummary appears here
 * too.
 */
export interface Note {
  readonly slug: string;
  readonly filePath: string;
  readonly body: string;
  readonly frontmatter: Omit<NoteSummary, 'slug'> & { readonly tags: readonly string[] };
}
export interface NoteInput {
  /** Without a slug, a new note is created and named after its title. */
  readonly slug?: string;
  /**
   * Required even when a slug is given, so an update has to send title, type and body again and
   * not just the part that changed.
   */
  readonly title: string;
  readonly type: NoteType;
  readonly tags?: readonly string[];
  /**
   * Optional here but required in NoteSummary, so a value has to come from elsewhere when the
   * writer sends none.
   */
  readonly sourceAgent?: string;
  readonly body: string;
  /**
   * The body as it was when the writer began to change it. What others have written since then stays. Without it,
   * nothing that the note holds is removed.
   */
  readonly basedOn?: string;
}
/**
 * A reduced form of the notes for showing their connections. It says only whether a note is
 * superseded; the slug of its replacement is in NoteSummary.
 */
export interface MemoryGraph {
  readonly nodes: readonly {
    readonly slug: string;
    readonly title: string;
    readonly type: NoteType;
    readonly sourceAgent: string;
    readonly degree: number;
    readonly superseded: boolean;
  }[];
  readonly edges: readonly { readonly source: string; readonly target: string }[];
}
/**
 * The time is a number here, while NoteSummary.updatedAt is a text, so the two cannot be compared
 * without converting one of them.
 */
export interface MemoryActivity {
  readonly agent: string;
  readonly kind: 'wrote' | 'injected' | 'searched' | 'read';
  readonly noteSlug: string;
  readonly at: number;
}
/**
 * The id is what "memory:maintenanceApply" and "memory:maintenanceDismiss" expect, together with
 * the project path. The slugs name the notes concerned.
 */
export interface MaintenanceSuggestion {
  readonly id: string;
  readonly kind: 'merge' | 'archive' | 'delete';
  readonly source: string;
  readonly reason: string;
  readonly slugs: readonly string[];
  /**
   * The type does not tie this to the kind "merge", so code must test for its presence even after
   * it has checked the kind.
   */
  readonly merged?: { readonly title: string; readonly body: string };
}
export interface MemoryMaintenance {
  readonly suggestions: readonly MaintenanceSuggestion[];
  readonly lastModelRun?: number;
  readonly running: boolean;
}
/** The command-line agents for which the memory is registered. */
export interface MemoryCliStatus {
  readonly claude: boolean;
  readonly codex: boolean;
}
/**
 * The payload of registering and unregistering. It brings the status along, so that a page need
 * not ask for "memory:cliStatus" afterwards.
 */
type Registered = { readonly status: MemoryCliStatus };
/**
 * Carries its project path because the event goes out without a request that would say which
 * project is meant. "memory:learnStatus" answers only whether learning runs, not the detail or
 * error found here.
 */
export interface LearnState {
  readonly projectPath: string;
  readonly state: 'running' | 'activity' | 'done' | 'error';
  readonly detail?: string;
  readonly error?: string;
}
/** Notes that an agent reads are logged. A page sends no agent. */
type Reader = { readonly agent?: string };

/**
 * Reading a missing note can answer null, whereas changes answer with a Result, so callers handle
 * the two differently. Archiving and deleting take several slugs at once, but restoring takes one,
 * so a page that restores many has to send a request for each.
 */
export interface MemoryRequests {
  'memory:list': (projectPath: string) => readonly NoteSummary[];
  'memory:read': (projectPath: string, slug: string, options?: Reader) => Note | null;
  'memory:write': (
    projectPath: string,
    note: NoteInput,
    options?: Reader,
  ) => Result<{ readonly slug: string }>;
  'memory:supersede': (projectPath: string, oldSlug: string, newSlug: string) => Result;
  'memory:search': (
    projectPath: string,
    query: string,
    options?: Reader & { readonly limit?: number },
  ) => readonly NoteSummary[];
  'memory:graph': (projectPath: string) => MemoryGraph;
  'memory:activity': (
    projectPath: string,
    filter?: { readonly agent?: string; readonly slug?: string; readonly limit?: number },
  ) => readonly MemoryActivity[];
  /** True moves all notes into their projects, false moves them back to the user's folder. */
  'memory:migrate': (toProject: boolean) => Result;
  'memory:cliStatus': () => MemoryCliStatus;
  'memory:cliRegister': () => Result<Registered>;
  'memory:cliUnregister': () => Result<Registered>;
  'memory:learn': (projectPath: string) => Result;
  'memory:reset': (projectPath: string) => Result;
  'memory:learnStatus': (projectPath: string) => { readonly running: boolean };
  'memory:archive': (projectPath: string, slugs: readonly string[]) => Result;
  'memory:restore': (projectPath: string, slug: string) => Result;
  'memory:archived': (
    projectPath: string,
  ) => readonly { readonly slug: string; readonly title: string }[];
  'memory:delete': (projectPath: string, slugs: readonly string[]) => Result;
  'memory:maintenance': (projectPath: string) => MemoryMaintenance;
  'memory:maintenanceRun': (projectPath: string) => Result;
  'memory:maintenanceApply': (projectPath: string, id: string) => Result;
  'memory:maintenanceDismiss': (projectPath: string, id: string) => Result;
}
/**
 * "memory:changed" names the project but not the note or the kind of change. A listener that shows
 * notes has to request them again.
 */
export interface MemoryEvents {
  'memory:learnState': [state: LearnState];
  'memory:changed': [projectPath: string];
}

/**
 * The options are marked "record?", so a null sent in their place reaches the handler as undefined
 * once givenArguments has run. A "list" says nothing about its elements, although archive and
 * delete declare slugs of type string.
 */
export const memoryArguments: ArgumentKinds<MemoryRequests> = {
  'memory:list': ['text'],
  'memory:read': ['text', 'text', 'record?'],
  'memory:write': ['text', 'record', 'record?'],
  'memory:supersede': ['text', 'text', 'text'],
  'memory:search': ['text', 'text', 'record?'],
  'memory:graph': ['text'],
  'memory:activity': ['text', 'record?'],
  'memory:migrate': ['flag'],
  'memory:cliStatus': [],
  'memory:cliRegister': [],
  'memory:cliUnregister': [],
  'memory:learn': ['text'],
  'memory:reset': ['text'],
  'memory:learnStatus': ['text'],
  'memory:archive': ['text', 'list'],
  'memory:restore': ['text', 'text'],
  'memory:archived': ['text'],
  'memory:delete': ['text', 'list'],
  'memory:maintenance': ['text'],
  'memory:maintenanceRun': ['text'],
  'memory:maintenanceApply': ['text', 'text'],
  'memory:maintenanceDismiss': ['text', 'text'],
};
