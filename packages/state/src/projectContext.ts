import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import {
  CHAT_PROJECT_CONTEXT_VERSION,
  isWithinFolder,
  type ProjectChatContext,
} from '@brenvik/shared-types';
import { loadRecord, updateRecord } from './storedRecords';

const NO_CONTEXT: ProjectChatContext = {
  version: CHAT_PROJECT_CONTEXT_VERSION,
  instructions: '',
  pins: [],
};

export const contextRecord = (projectPath: string) => `chat-context:${resolve(projectPath)}`;

/** A pin refers to a file of the project. A chat may work in a copy of the project in which that file is missing. */
function checkPins(context: ProjectChatContext, workingCopy: string): ProjectChatContext {
  const isThere = (path: string) => {
    const file = resolve(workingCopy, path);
    return isWithinFolder(file, resolve(workingCopy)) && existsSync(file);
  };
  return { ...context, pins: context.pins.map(({ path }) => ({ path, isValid: isThere(path) })) };
}

/** The instructions and pinned files with which every chat of a project starts. */
export function loadProjectContext(
  stateDir: string,
  projectPath: string,
  workingCopy = projectPath,
): ProjectChatContext {
  const stored = loadRecord<ProjectChatContext>(stateDir, contextRecord(projectPath));
  return checkPins(stored ?? NO_CONTEXT, workingCopy);
}

export function updateProjectContext(
  stateDir: string,
  projectPath: string,
  patch: Partial<Omit<ProjectChatContext, 'version'>>,
  workingCopy = projectPath,
): ProjectChatContext {
  const context = updateRecord<ProjectChatContext>(
    stateDir,
    contextRecord(projectPath),
    (stored) => ({ ...NO_CONTEXT, ...stored, ...patch, version: NO_CONTEXT.version }),
  );
  return checkPins(context, workingCopy);
}
