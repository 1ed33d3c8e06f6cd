/*
 * Types the requests for commit messages, change groups, branch names, conflict resolutions,
 * inline edits and task descriptions, with the argument kinds of each. Except for
 * ai:cancelInlineEdit, they all wrap their answer in a Result.
 */
import type { Result } from '../result';
import type { FeatureModel } from './aiFeatures';
import type { ArgumentKinds } from './argumentKinds';

/** `base` is empty when the conflict has no section for it. */
export interface ConflictTexts {
  readonly ours: string;
  readonly theirs: string;
  readonly base: string;
}
/**
 * The fields line up with the arguments of ai:commitGroup, so a group from ai:analyzeChanges can
 * be passed on as files, message and body after the folder path.
 */
export interface ChangeGroup {
  readonly files: readonly string[];
  readonly message: string;
  readonly body?: string;
}

/**
 * ai:cancelInlineEdit takes no id, so a caller cannot say which edit it means.
 */
export interface AiRequests {
  'ai:generateCommitMessage': (dirPath: string) => Result<{ readonly message: string }>;
  'ai:analyzeChanges': (
    dirPath: string,
    excludeFiles?: readonly string[],
  ) => Result<{ readonly groups: readonly ChangeGroup[] }>;
  'ai:commitGroup': (
    dirPath: string,
    files: readonly string[],
    message: string,
    body?: string,
  ) => Result;
  'ai:generateBranchName': (text: string) => Result<{ readonly name: string }>;
  'ai:resolveConflict': (
    oursContent: string,
    theirsContent: string,
    baseContent: string,
    fileName: string,
  ) => Result<{ readonly resolved: string }>;
  /** The answer replaces the whole block, markers included. */
  'ai:resolveConflictBlock': (
    block: ConflictTexts,
    contextBefore: string,
    contextAfter: string,
    fileName: string,
  ) => Result<{ readonly resolved: string }>;
  'ai:inlineEdit': (
    selectedCode: string,
    instruction: string,
    fullFileContent: string,
    language: string,
    filePath: string,
    modelOverride?: FeatureModel,
  ) => Result<{ readonly code: string }>;
  'ai:cancelInlineEdit': () => void;
  'ai:enhanceTaskDescription': (
    text: string,
    projectPath?: string,
  ) => Result<{ readonly text: string }>;
}

/**
 * misfit tests 'record' and 'list' by their outer shape alone: a block without `ours` still
 * passes, and so does a list of files that holds numbers.
 */
export const aiArguments: ArgumentKinds<AiRequests> = {
  'ai:generateCommitMessage': ['text'],
  'ai:analyzeChanges': ['text', 'list?'],
  'ai:commitGroup': ['text', 'list', 'text', 'text?'],
  'ai:generateBranchName': ['text'],
  'ai:resolveConflict': ['text', 'text', 'text', 'text'],
  'ai:resolveConflictBlock': ['record', 'text', 'text', 'text'],
  'ai:inlineEdit': ['text', 'text', 'text', 'text', 'text', 'record?'],
  'ai:cancelInlineEdit': [],
  'ai:enhanceTaskDescription': ['text', 'text?'],
};
