/*
 * Joins three stores under the state directory, the notes of projects, the profile of the user and
 * the observed turns, and opens them to two readers. A model gets tools and a chapter of text from
 * them, and pages get IPC handlers. Handlers and file watcher start as soon as `createMemory` is
 * called and run until `stop`. Changes in the folder of the project notes reach pages through the
 * watcher, whoever made them.
 */
import { mkdirSync, watch } from 'node:fs';
import { basename, join } from 'node:path';
import { IPC, messageOf, type Stop, stopAll } from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import type { HostCore } from '../../hostCore';
import type { AssistantTool } from '../assistantTool';
import { habitsOf } from './habits';
import { describeEntries, memoryTools } from './memoryTools';
import { openObservations } from './observations';
import { openProfile } from './profile';
import { openProjectNotes } from './projectNotes';

const MOST_PROFILE_CHARS = 10_000;
/** Editors save in several steps. */
const SETTLE_MS = 100;

/** What the assistant keeps about the user and the projects. `said` tells what the user has said in the conversation. */
export function createMemory(core: HostCore, said: () => readonly string[]) {
  const { router, events, stateDir } = core;
  const changed = (projectPath: string) =>
    events.emit(IPC.assistant.contextChanged, { projectPath });
  const notes = openProjectNotes(stateDir, changed);
  const profile = openProfile(stateDir);
  const observations = openObservations(stateDir);

  /** Pages hear of changes that the user makes in an editor. */
  function followFiles(): Stop {
    const folder = join(stateDir, 'assistant-memory', 'projects');
    // `watch` fails on a folder that does not exist, so the folder is made even before there is a
    // note.
    mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
    let timer: NodeJS.Timeout | undefined;
    const tell = () => {
      // Each event starts the wait anew: saves at 0, 40 and 90 ms lead to one message at about 190
      // ms.
      clearTimeout(timer);
      timer = setTimeout(() => events.emit(IPC.assistant.contextChanged, {}), SETTLE_MS);
    };
    try {
      const watcher = watch(folder, tell);
      // An 'error' event without a listener is thrown and could end the host. After this, edits by
      // hand are no longer announced.
      watcher.on('error', () => watcher.close());
      return () => {
        // A timer that is still waiting would otherwise emit after the stop.
        clearTimeout(timer);
        watcher.close();
      };
    } catch {
      return () => {}; // The system has no watcher left. Pages read the file when they are opened.
    }
  }

  function aboutUser(): string {
    try {
      // One `try` covers both sources, so a failure to read the turns replaces the profile lines
      // too.
      const known = profile.notes().map(({ kind, text }) => `- ${kind}: ${text}`);
      const habits = habitsOf(observations.turns());
      const told = habits && `Their habits, in the words that they read:\n${habits}`;
      // The limit cuts the profile lines alone. The habits are joined behind the cut, so a long
      // profile cannot push them out.
      return [known.join('\n').slice(0, MOST_PROFILE_CHARS), told].filter(Boolean).join('\n');
    } catch (error) {
      return `It cannot be read: ${messageOf(error)}`;
    }
  }

  return {
    tools: (inFront: string | undefined): readonly AssistantTool[] =>
      memoryTools({ stateDir, notes, profile, said }, inFront),
    /** The working context of a project, as a model reads it. */
    notesOf: (projectPath: string) => describeEntries(projectPath, notes),
    /** A chapter of what a model is told first. */
    knowledge(projectPath: string | undefined): string {
      // Without profile lines and habits, this chapter drops out with its heading. The one for the
      // project stays even without notes, as `describeEntries` then returns a sentence.
      const about = aboutUser();
      const context = projectPath && describeEntries(projectPath, notes);
      return [
        about && `# What you know about the user\n${about}`,
        context && `# What is noted for ${basename(projectPath)}\n${context}`,
      ]
        .filter(Boolean)
        .join('\n\n');
    },
    /** The user has said something. */
    observe: observations.observe,
    stop: stopAll([
      followFiles(),
      router.register(IPC.assistant.context, (_, projectPath) => notes.context(projectPath)),
      router.register(IPC.assistant.contextAdd, (_, projectPath, kind, text) =>
        notes.add(projectPath, kind, text, 'user'),
      ),
      router.register(IPC.assistant.contextEdit, (_, projectPath, id, text) =>
        notes.edit(projectPath, id, text, 'user'),
      ),
      router.register(IPC.assistant.contextRemove, (_, projectPath, id) =>
        notes.remove(projectPath, id),
      ),
      router.register(IPC.assistant.profile, () => {
        // Read once, so that the habits and the number of turns in the answer come from the same
        // state of the file.
        const turns = observations.turns();
        return {
          entries: profile.entries(),
          habits: habitsOf(turns),
          file: profile.file,
          observedFile: turns.length > 0 ? observations.file : '',
          observedTurns: turns.length,
        };
      }),
      router.register(IPC.assistant.profileForget, (_, match, isExact = false) =>
        profile.forget(match, isExact),
      ),
      router.register(IPC.assistant.profileForgetObserved, () => observations.forget()),
    ]),
  };
}
export type Memory = ReturnType<typeof createMemory>;
