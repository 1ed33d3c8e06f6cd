/*
 * Describes the git operations that a caller can request by name, the events that are sent without
 * being asked for, and the kinds of the arguments. A request goes out under its "git:" key with
 * positional arguments, and the answer is usually a `GitResult`, where `success` separates the
 * payload from a failure. Long operations also show up as progress, queue and completion events,
 * which carry a `projectPath` so that a listener can match them to a repository. Types do not
 * exist at run time, so the table at the end repeats each request name as a plain value.
 */
import type { GitErrorCode } from '../git-errors';
import type { Failure } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/** The code and the suggestion are present when git itself reported the failure. */
export interface GitFailure extends Failure {
  /**
   * A switch over the codes needs a branch for undefined, because a failure that did not come from
   * git has no code.
   */
  readonly errorCode?: GitErrorCode;
  readonly suggestion?: string;
}
/**
 * The payload is merged in beside `success`, not nested under a key of its own: "git:status" gives
 * { success: true, status } and "git:getMergeState" gives { success: true, state, conflictedFiles
 * }. A payload therefore must not declare a `success` that excludes true, or the intersection
 * collapses to never. Without a type argument, the answer only says that the operation worked.
 */
export type GitResult<T extends object = object> = ({ readonly success: true } & T) | GitFailure;

export interface CloneOptions {
  /**
   * Git counts the depth in commits from the tip, so 1 fetches just the newest one. History
   * requests on such a clone end where the fetched commits end.
   */
  readonly depth?: number;
  readonly branch?: string;
}
/** The credential of one site. A site is a host name, with the port unless it is the default one. */
export interface GitCredential {
  readonly username: string;
  /**
   * Tokens go in through "git:storeCredential", but no request here has a credential in its
   * answer. "git:listCredentialHosts" returns the sites alone.
   */
  readonly token: string;
}

/** The letters of git's short status: " " for none, "?" for untracked, "U" for a conflict. */
export interface FileStatus {
  readonly path: string;
  /**
   * The staged side, while `working_dir` is the unstaged one. A file that was staged and then
   * edited again has "M" in both, so it belongs in both lists. The letter for "none" is a space,
   * which is truthy in JavaScript, so compare with " " instead of testing the string itself.
   */
  readonly index: string;
  /**
   * Git writes "?" on both sides for an untracked file. In its short format, a file added by both
   * sides of a merge is "AA" and one deleted by both is "DD", so a search for "U" alone does not
   * find all conflicts.
   */
  readonly working_dir: string;
  /** The old path of a renamed file. */
  readonly from?: string;
}
export interface GitStatus {
  readonly current: string | null;
  /**
   * Null when the branch has no upstream. The two counts below are plain numbers even then, so a 0
   * means "in step with the upstream" only if this names one.
   */
  readonly tracking: string | null;
  readonly ahead: number;
  readonly behind: number;
  /**
   * With a detached HEAD, no branch is checked out and new commits belong to none. Look at this
   * before treating `current` as the name of a branch.
   */
  readonly detached: boolean;
  readonly files: readonly FileStatus[];
}
/**
 * The light form, which is also part of the stored `GitState`. "git:branchesEnhanced" answers with
 * `BranchInfo` instead, which adds the upstream, the counts and the newest commit.
 */
export interface BranchList {
  /** Names; remote ones begin with "remotes/". */
  readonly all: readonly string[];
  readonly current: string | null;
  readonly branches: readonly { readonly name: string }[];
}
export interface BranchInfo {
  readonly name: string;
  readonly isCurrent: boolean;
  readonly isRemote: boolean;
  readonly upstream: string | null;
  readonly ahead: number;
  readonly behind: number;
  /**
   * This and the fields below describe the commit at the tip of the branch, not the branch itself.
   * Git keeps a branch as a mere pointer, so the date moves with each new commit.
   */
  readonly hash: string;
  readonly date: string;
  readonly message: string;
  readonly author: string;
}
/**
 * The base of `GraphCommit` and `CommitDetails`. A required field added here has to be filled for
 * the log, the search, the file history, the last commit and both lists of a branch comparison as
 * well.
 */
export interface Commit {
  /**
   * Git derives the hash from the content, the parents and the metadata. Amending, rewording or
   * rebasing therefore gives the commit and its descendants new hashes, and one that a caller has
   * kept no longer names the current commit.
   */
  readonly hash: string;
  /** ISO 8601. */
  readonly date: string;
  readonly message: string;
  readonly author_name: string;
  readonly author_email: string;
}
export interface GraphCommit extends Commit {
  /**
   * Empty for a root commit, one entry for an ordinary commit and two or more for a merge, where
   * the first is the branch that was merged into. A parent can lie outside the page that was read:
   * with a `maxCount` of 50 and a `skip` of 0, the parents of the last commit may only arrive with
   * a `skip` of 50.
   */
  readonly parents: readonly string[];
  readonly refs: readonly string[];
}
export interface CommitFile {
  readonly path: string;
  readonly status: string;
  /**
   * Git counts no lines for binary files, yet a number is required here. Two zeros are therefore
   * no proof that the content stayed the same.
   */
  readonly added: number;
  readonly removed: number;
}
export interface CommitDetails extends GraphCommit {
  /**
   * In git, the body is what follows the subject line and the blank line after it. A message of
   * one line has an empty body.
   */
  readonly body: string;
  readonly files: readonly CommitFile[];
}
/**
 * Narrows the text query of "git:searchCommits". The limit is a field here, while "git:log" and
 * "git:logWithGraph" take it as a positional argument.
 */
export interface CommitSearch {
  readonly author?: string;
  readonly since?: string;
  readonly until?: string;
  readonly path?: string;
  readonly maxCount?: number;
}
/**
 * Comes after the optional user name and email in "git:commit" and "git:commitSingleFile". A
 * caller that needs only options still has to fill both places, as in (dirPath, message,
 * undefined, undefined, { signOff: true }).
 */
export interface CommitOptions {
  /**
   * In git, this skips the pre-commit and commit-msg hooks.
   */
  readonly noVerify?: boolean;
  /**
   * Git adds a "Signed-off-by" line to the message. That is not a cryptographic signature, which
   * is what "git:verifyCommitSignature" is about.
   */
  readonly signOff?: boolean;
  /**
   * Replaces the last commit instead of adding one, so the old hash leaves the branch. If that
   * commit was already pushed, a normal push is rejected afterwards; "git:isCommitPushed" tells
   * beforehand.
   */
  readonly amend?: boolean;
}
export interface FileDiff {
  readonly diff: string;
  /**
   * Missing means the same as false. `diff` is required in both cases, so check this before
   * showing it as lines of text.
   */
  readonly isBinary?: boolean;
  /** Set together with `isBinary`. */
  readonly isImage?: boolean;
}
export interface Tag {
  readonly name: string;
  readonly hash: string;
  readonly date: string;
  readonly message: string;
  /**
   * An annotated tag is an object of its own with a message and a date, while a lightweight one is
   * only a name for a commit. `message` is a required string for both kinds, so use this flag to
   * tell them apart.
   */
  readonly isAnnotated: boolean;
}
export interface Remote {
  readonly name: string;
  readonly fetchUrl: string;
  /**
   * Git pushes to the fetch address unless a separate one is configured, so the two are often
   * equal.
   */
  readonly pushUrl: string;
}
export interface Stash {
  /**
   * A position, not an identity. After index 0 is dropped, the stash that was at 2 is at 1, and a
   * new stash moves all others up by one. Read the list again between two operations, and use
   * `hash` to recognise a stash.
   */
  readonly index: number;
  readonly hash: string;
  readonly message: string;
  readonly branch: string | null;
  readonly date: string;
}
/**
 * Every line carries its own copy of the commit's data, so neighbouring lines from one commit
 * repeat the same hash. A view can group them by comparing `hash` with the line before.
 */
export interface BlameLine {
  readonly line: number;
  readonly hash: string;
  readonly author: string;
  readonly date: string;
  readonly summary: string;
  readonly content: string;
}
export interface ConflictedFile {
  readonly path: string;
  /**
   * Decides how the file can be resolved. "git:markResolved" takes the finished text, which does
   * not suit binary content; "git:resolveBinaryConflict" takes one whole side instead.
   */
  readonly isBinary: boolean;
  readonly index: string;
  readonly working: string;
}
export interface MergeState {
  /**
   * Tells which of the optional fields below have a meaning, but the type does not enforce it.
   * They can be missing as well as null, so handle both.
   */
  readonly state: 'none' | 'merging' | 'rebasing' | 'cherry-picking';
  readonly currentBranch?: string | null;
  /** The branch merged in, or the one being rebased. */
  readonly mergingBranch?: string | null;
  /**
   * Git swaps the sides during a rebase: "ours" is the branch that the commits are replayed onto,
   * and "theirs" is the commit being replayed. Labels for the two sides have to take `state` into
   * account.
   */
  readonly ontoBranch?: string | null;
  readonly sourceCommit?: { readonly hash: string; readonly message: string } | null;
  /**
   * Counts the instructions of the rebase, not the conflicts: 2 with a total of 5 means that it
   * stands at the second of five.
   */
  readonly rebaseStep?: number | null;
  readonly rebaseTotalSteps?: number | null;
  /**
   * Required in every state. A stash that is popped with conflicts leaves unmerged files although
   * no merge, rebase or cherry-pick is running, so do not infer an empty list from "none".
   */
  readonly conflictedFiles: readonly ConflictedFile[];
}
export interface Worktree {
  readonly path: string;
  /**
   * Null for a worktree with a detached HEAD. Git normally refuses to check out one branch in two
   * worktrees, so a name found here is taken.
   */
  readonly branch: string | null;
  readonly hash: string;
  readonly isMain: boolean;
  /**
   * Git does not prune a locked worktree, and it refuses to move or remove it without extra force.
   * The reason is optional when locking, so `lockReason` can be missing even if this is true.
   */
  readonly isLocked: boolean;
  readonly lockReason?: string;
  /**
   * Git still has a record of the worktree, but its folder is usually gone. "git:worktreePrune"
   * clears such records.
   */
  readonly isPrunable: boolean;
}
/**
 * From the strongest to the weakest: in git, a local value overrides a global one, and that
 * overrides a system one. The same key can therefore occur once per scope, and `scope` tells which
 * entry wins.
 */
export type GitConfigScope = 'local' | 'global' | 'system';
export interface ConfigEntry {
  readonly key: string;
  /**
   * Text even for switches and numbers. The string "false" is truthy in JavaScript, so compare the
   * text.
   */
  readonly value: string;
  readonly scope: GitConfigScope;
}
export interface AttributeRule {
  readonly pattern: string;
  /**
   * All attributes of the pattern in one string, as on a line of .gitattributes, for example "text
   * eol=lf". If several patterns match a file, git lets the later line win for each attribute.
   */
  readonly attributes: string;
}
export interface GitHook {
  readonly name: string;
  /**
   * A hook can be listed while it is switched off, so its presence alone does not mean that git
   * runs it.
   */
  readonly isEnabled: boolean;
}
/**
 * Git works through its list from top to bottom with the oldest commit first, which is the reverse
 * of the log. "squash" and "fixup" melt a commit into the one before it, so neither can come
 * first.
 */
export interface RebaseTodo {
  readonly hash: string;
  readonly action: 'pick' | 'reword' | 'edit' | 'squash' | 'fixup' | 'drop';
  readonly message?: string;
}
/** The stored state of a repository. `version` increases with every change. */
export interface GitState {
  /**
   * Lets a receiver drop outdated answers: if it holds version 7 and a state with 6 arrives late,
   * the one it holds is newer.
   */
  readonly version: number;
  readonly projectPath: string;
  readonly status: GitStatus;
  readonly branches: BranchList;
}
/**
 * The answer to "git:queueStatus" needs no path, because the caller has just named the folder.
 * "git:queueChanged" sends the same shape with a `projectPath` added.
 */
export interface GitQueue {
  readonly depth: number;
  readonly current?: string;
  readonly queued: readonly string[];
}
export interface GitProgress {
  readonly projectPath: string;
  readonly operation: string;
  /**
   * Git counts each stage from the start, for example receiving objects and then resolving deltas.
   * The percentage can therefore fall when the stage changes, and 100 does not mean that the
   * operation is over.
   */
  readonly stage?: string;
  /** 0 to 100. */
  readonly percent?: number;
  readonly text?: string;
}
/** Sent for folders that clients watch through "watcher:start". The path is the one that they have used. */
export interface GitStateChange {
  readonly projectPath: string;
  /**
   * Says which parts have changed but not what they contain now, so the receiver has to read them
   * again. One change can have several kinds, as a commit touches both the index and a ref. There
   * is no kind for a mere edit in the working tree.
   */
  readonly kinds: readonly ('head' | 'index' | 'refs' | 'merge' | 'stash')[];
}
export interface FinishedGitOperation {
  readonly projectPath: string;
  readonly label: string;
  readonly success: boolean;
  readonly durationMs: number;
  /**
   * Can be missing even when `success` is false, as in `GitFailure`.
   */
  readonly errorCode?: GitErrorCode;
}
/**
 * Sent as an event, so it has no answer of its own. The credential comes back as a separate
 * "git:storeCredential" request for the same host.
 */
export interface CredentialWish {
  readonly projectPath: string;
  /** Includes the port, as "git:storeCredential" expects it. */
  readonly host: string;
  readonly operation: string;
}
/**
 * Part of the successful answer: { success: true, hasConflicts: true } is possible, and then the
 * operation waits for the conflicts to be resolved. Callers have to check both fields before they
 * report that the work is done. A missing flag counts as no conflicts.
 */
type Conflicts = { readonly hasConflicts?: boolean };

/**
 * Maps each request name to its parameters and its answer. Some requests answer with a bare value
 * instead of a `GitResult`, among them "git:isRepo", "git:getState" and "git:cancelOp", so a
 * generic caller cannot rely on `success` being there. A new request also needs its entry in
 * `gitArguments`.
 */
export interface GitRequests {
  'git:branchAtPath': (dirPath: string) => { readonly branch: string | null };
  /** The folder in which a chat on this branch works. */
  'git:chatBranch': (
    projectPath: string,
    branch: string,
  ) => GitResult<{ readonly target: { readonly branch: string; readonly path: string } }>;
  'git:isRepo': (dirPath: string) => boolean;
  'git:init': (dirPath: string) => GitResult;
  'git:status': (dirPath: string) => GitResult<{ readonly status: GitStatus }>;
  'git:statusFile': (
    dirPath: string,
    filePath: string,
  ) => GitResult<{ readonly file: FileStatus | null }>;
  'git:branches': (dirPath: string) => GitResult<{ readonly branches: BranchList }>;
  'git:branchesEnhanced': (
    dirPath: string,
    options?: { readonly remotes?: boolean },
  ) => GitResult<{ readonly branches: readonly BranchInfo[] }>;
  'git:compareBranches': (
    dirPath: string,
    baseBranch: string,
    compareBranch: string,
  ) => GitResult<{
    /**
     * Whole commits, unlike the counts of the same names in `GitStatus` and `BranchInfo`. The
     * count is the length of the list.
     */
    readonly ahead: readonly Commit[];
    readonly behind: readonly Commit[];
    readonly files: readonly CommitFile[];
  }>;
  'git:compareBranchesDiff': (
    dirPath: string,
    baseBranch: string,
    compareBranch: string,
    filePath?: string,
  ) => GitResult<FileDiff>;
  'git:log': (
    dirPath: string,
    maxCount?: number,
  ) => GitResult<{ readonly log: { readonly all: readonly Commit[] } }>;
  'git:logWithGraph': (
    dirPath: string,
    maxCount?: number,
    skip?: number,
  ) => GitResult<{ readonly commits: readonly GraphCommit[] }>;
  'git:searchCommits': (
    dirPath: string,
    query: string,
    options?: CommitSearch,
  ) => GitResult<{ readonly commits: readonly Commit[] }>;
  'git:commitDetails': (
    dirPath: string,
    hash: string,
  ) => GitResult<{ readonly commit: CommitDetails }>;
  'git:commitDiff': (dirPath: string, hash: string, filePath?: string) => GitResult<FileDiff>;
  'git:add': (dirPath: string, files: readonly string[]) => GitResult;
  'git:stageAll': (dirPath: string) => GitResult;
  'git:unstage': (dirPath: string, files: readonly string[]) => GitResult;
  'git:unstageAll': (dirPath: string) => GitResult;
  /** Tracked files are reset to the index, and untracked files are deleted. */
  'git:discardFiles': (dirPath: string, filePaths: readonly string[]) => GitResult;
  'git:commit': (
    dirPath: string,
    message: string,
    userName?: string,
    userEmail?: string,
    options?: CommitOptions,
  ) => GitResult<{ readonly commit: { readonly hash: string } }>;
  'git:commitSingleFile': (
    dirPath: string,
    filePath: string,
    message: string,
    userName?: string,
    userEmail?: string,
    options?: CommitOptions,
  ) => GitResult<{ readonly commit: { readonly hash: string } }>;
  /** Without a message, the commit keeps its message. */
  'git:amendCommit': (dirPath: string, message?: string) => GitResult;
  'git:getLastCommit': (dirPath: string) => GitResult<{ readonly commit: Commit | null }>;
  'git:undoLastCommit': (dirPath: string) => GitResult;
  'git:fileHistory': (
    dirPath: string,
    filePath: string,
  ) => GitResult<{ readonly commits: readonly Commit[] }>;
  'git:fileDiffAtCommit': (dirPath: string, filePath: string, hash: string) => GitResult<FileDiff>;
  'git:fileAtRef': (
    dirPath: string,
    ref: string,
    filePath: string,
  ) => GitResult<{ readonly content: string }>;
  'git:cherryPick': (dirPath: string, hash: string) => GitResult<Conflicts>;
  'git:cherryPickSkip': (dirPath: string) => GitResult<Conflicts>;
  'git:cherryPickAbort': (dirPath: string) => GitResult;
  'git:revertCommit': (dirPath: string, hash: string, noCommit?: boolean) => GitResult<Conflicts>;
  'git:revertAbort': (dirPath: string) => GitResult;
  'git:resetToCommit': (dirPath: string, hash: string, mode?: string) => GitResult;
  'git:autoCommitCheckpoint': (dirPath: string) => GitResult<{ readonly hash: string | null }>;
  'git:isCommitPushed': (dirPath: string, hash: string) => GitResult<{ readonly pushed: boolean }>;
  'git:listTags': (dirPath: string) => GitResult<{ readonly tags: readonly Tag[] }>;
  'git:createTag': (
    dirPath: string,
    tagName: string,
    message?: string,
    commitHash?: string,
  ) => GitResult;
  'git:deleteTag': (dirPath: string, tagName: string) => GitResult;
  'git:pushTag': (dirPath: string, tagName: string, remote?: string) => GitResult;
  'git:getTagDetails': (dirPath: string, tagName: string) => GitResult<{ readonly tag: Tag }>;
  'git:rebase': (
    dirPath: string,
    branch: string,
    options?: { readonly autostash?: boolean },
  ) => GitResult<Conflicts>;
  'git:rebaseSkip': (dirPath: string) => GitResult<Conflicts>;
  'git:checkout': (dirPath: string, branch: string) => GitResult;
  /** The new branch is checked out. */
  'git:createBranch': (dirPath: string, branchName: string, sourceBranch?: string) => GitResult;
  'git:deleteBranch': (dirPath: string, branch: string, force?: boolean) => GitResult;
  'git:deleteRemoteBranch': (dirPath: string, remoteBranch: string) => GitResult;
  'git:renameBranch': (dirPath: string, oldName: string, newName: string) => GitResult;
  'git:squashCommits': (dirPath: string, count: number, message: string) => GitResult<Conflicts>;
  'git:rewordCommit': (dirPath: string, hash: string, newMessage: string) => GitResult<Conflicts>;
  'git:dropCommit': (dirPath: string, hash: string) => GitResult<Conflicts>;
  'git:rewriteCommitAuthor': (
    dirPath: string,
    hash: string,
    author: { readonly name: string; readonly email: string },
  ) => GitResult<Conflicts>;
  'git:reflog': (
    dirPath: string,
    maxCount?: number,
  ) => GitResult<{
    readonly entries: readonly {
      readonly hash: string;
      /**
       * The position in the reflog, such as HEAD@{2}. It shifts with each new entry, so use `hash`
       * to go back to a state.
       */
      readonly selector: string;
      readonly message: string;
      readonly date: string;
    }[];
  }>;
  'git:addRemote': (dirPath: string, name: string, url: string) => GitResult;
  'git:removeRemote': (dirPath: string, name: string) => GitResult;
  'git:renameRemote': (dirPath: string, oldName: string, newName: string) => GitResult;
  'git:setRemoteUrl': (dirPath: string, name: string, url: string) => GitResult;
  'git:verifyCommitSignature': (
    dirPath: string,
    hash: string,
  ) => GitResult<{ readonly signature: string; readonly signer: string | null }>;
  'git:merge': (dirPath: string, branch: string) => GitResult<Conflicts>;
  'git:pull': (
    dirPath: string,
    remote?: string,
    branch?: string,
    rebase?: boolean,
  ) => GitResult<Conflicts>;
  'git:push': (
    dirPath: string,
    remote?: string,
    branch?: string,
    force?: boolean,
    options?: { readonly setUpstream?: boolean; readonly tags?: boolean },
  ) => GitResult;
  'git:setUpstream': (
    dirPath: string,
    remote?: string,
    remoteBranch?: string,
    localBranch?: string,
  ) => GitResult;
  'git:fetch': (dirPath: string, remote?: string, prune?: boolean) => GitResult;
  'git:discardChanges': (dirPath: string, filePath: string) => GitResult;
  /** `hunkContent` is a patch with a single hunk and without file headers. */
  'git:discardHunk': (dirPath: string, filePath: string, hunkContent: string) => GitResult;
  'git:stageHunk': (dirPath: string, filePath: string, hunkContent: string) => GitResult;
  'git:stageLines': (
    dirPath: string,
    filePath: string,
    startLine: number,
    endLine: number,
  ) => GitResult;
  'git:unstageHunk': (dirPath: string, filePath: string, hunkContent: string) => GitResult;
  'git:unstageLines': (
    dirPath: string,
    filePath: string,
    startLine: number,
    endLine: number,
  ) => GitResult;
  /**
   * With `staged`, the difference between the last commit and the index. Otherwise the one between the index and the
   * working tree.
   */
  'git:diff': (dirPath: string, filePath: string, staged?: boolean) => GitResult<FileDiff>;
  'git:diffStat': (dirPath: string) => GitResult<{
    /**
     * Files without an entry give undefined at run time, even where the type of the lookup does
     * not show it.
     */
    readonly stats: Readonly<Record<string, { readonly added: number; readonly removed: number }>>;
  }>;
  'git:remotes': (dirPath: string) => GitResult<{ readonly remotes: readonly Remote[] }>;
  'git:stash': (dirPath: string, message?: string) => GitResult;
  'git:stashPop': (dirPath: string) => GitResult<Conflicts>;
  /** Index 0 is the newest stash. This applies to all requests below. */
  'git:stashPopIndex': (dirPath: string, index: number) => GitResult<Conflicts>;
  'git:stashApply': (dirPath: string, index: number) => GitResult<Conflicts>;
  'git:stashDrop': (dirPath: string, index: number) => GitResult;
  'git:stashList': (dirPath: string) => GitResult<{ readonly stashes: readonly Stash[] }>;
  'git:stashListEnhanced': (dirPath: string) => GitResult<{
    readonly stashes: readonly (Stash & { readonly files: readonly CommitFile[] })[];
  }>;
  'git:stashDetails': (
    dirPath: string,
    index: number,
  ) => GitResult<{ readonly stash: Stash; readonly files: readonly CommitFile[] }>;
  'git:stashDiff': (dirPath: string, index: number, filePath?: string) => GitResult<FileDiff>;
  'git:getUser': (
    dirPath: string,
  ) => GitResult<{ readonly name: string | null; readonly email: string | null }>;
  'git:setUser': (dirPath: string, name: string, email: string) => GitResult;
  'git:getMergeState': (dirPath: string) => GitResult<MergeState>;
  'git:getConflictContent': (
    dirPath: string,
    filePath: string,
  ) => GitResult<{
    /**
     * An object, unlike the plain string `content` of "git:fileAtRef" and "git:hooksGet".
     */
    readonly content: { readonly mergedContent: string; readonly isBinary: boolean };
  }>;
  /** Also ends a running rebase or cherry-pick. */
  'git:abortMerge': (dirPath: string) => GitResult;
  'git:continueMerge': (dirPath: string, commitMessage?: string) => GitResult<Conflicts>;
  'git:markResolved': (dirPath: string, filePath: string, resolvedContent: string) => GitResult;
  'git:resolveBinaryConflict': (
    dirPath: string,
    filePath: string,
    side: 'ours' | 'theirs',
  ) => GitResult;
  'git:resolveDeleteConflict': (dirPath: string, filePath: string, keep: boolean) => GitResult;
  /** Stage 1 is the common base, 2 is our version and 3 is theirs. */
  'git:getConflictBlobDataUrl': (
    dirPath: string,
    filePath: string,
    stage: 1 | 2 | 3,
  ) => GitResult<{ readonly dataUrl: string; readonly mimeType: string }>;
  'git:blame': (
    dirPath: string,
    filePath: string,
  ) => GitResult<{ readonly lines: readonly BlameLine[] }>;
  'git:blameRange': (
    dirPath: string,
    filePath: string,
    startLine: number,
    endLine: number,
  ) => GitResult<{ readonly lines: readonly BlameLine[] }>;
  'git:worktreeList': (dirPath: string) => GitResult<{ readonly worktrees: readonly Worktree[] }>;
  'git:worktreeAdd': (
    dirPath: string,
    worktreePath: string,
    branch?: string,
    createBranch?: boolean,
  ) => GitResult;
  'git:worktreeRemove': (dirPath: string, worktreePath: string, force?: boolean) => GitResult;
  'git:worktreePrune': (dirPath: string) => GitResult;
  'git:worktreeMove': (dirPath: string, fromPath: string, toPath: string) => GitResult;
  'git:worktreeLock': (dirPath: string, worktreePath: string, reason?: string) => GitResult;
  'git:worktreeUnlock': (dirPath: string, worktreePath: string) => GitResult;
  'git:worktreeRepair': (dirPath: string, paths?: readonly string[]) => GitResult;
  'git:clone': (
    repoUrl: string,
    targetDir: string,
    options?: CloneOptions,
  ) => GitResult<{ readonly path?: string }>;
  'git:configGet': (
    dirPath: string,
    key: string,
    scope?: GitConfigScope,
  ) => GitResult<{ readonly value: string | null }>;
  'git:configSet': (
    dirPath: string,
    key: string,
    value: string,
    scope?: GitConfigScope,
  ) => GitResult;
  'git:configList': (
    dirPath: string,
    scope?: GitConfigScope,
  ) => GitResult<{ readonly entries: readonly ConfigEntry[] }>;
  'git:ignoreList': (dirPath: string) => GitResult<{ readonly patterns: readonly string[] }>;
  'git:ignoreAdd': (dirPath: string, pattern: string) => GitResult;
  'git:ignoreRemove': (dirPath: string, pattern: string) => GitResult;
  'git:attributesList': (
    dirPath: string,
  ) => GitResult<{ readonly rules: readonly AttributeRule[] }>;
  'git:attributesSet': (dirPath: string, pattern: string, attributes: string) => GitResult;
  'git:hooksList': (dirPath: string) => GitResult<{ readonly hooks: readonly GitHook[] }>;
  'git:hooksGet': (dirPath: string, hookName: string) => GitResult<{ readonly content: string }>;
  'git:hooksSet': (dirPath: string, hookName: string, content: string) => GitResult;
  'git:hooksSetEnabled': (dirPath: string, hookName: string, enabled: boolean) => GitResult;
  'git:hooksDelete': (dirPath: string, hookName: string) => GitResult;
  'git:hooksRun': (
    dirPath: string,
    hookName: string,
    args?: readonly string[],
  ) => GitResult<{ readonly output: string; readonly exitCode: number }>;
  'git:interactiveRebase': (
    dirPath: string,
    baseCommit: string,
    todos: readonly RebaseTodo[],
  ) => GitResult<Conflicts>;
  /** Stops the running push, pull, fetch or clone of the repository. */
  'git:cancelOp': (dirPath: string) => void;
  /** Null when no state is stored yet and the caller has to read it. */
  'git:getState': (dirPath: string) => GitState | null;
  'git:storeCredential': (host: string, username: string, token: string) => GitResult;
  'git:listCredentialHosts': () => readonly string[];
  'git:deleteCredential': (host: string) => GitResult;
  'git:queueStatus': (dirPath: string) => GitQueue;
}
/**
 * Each event is a tuple of its listener arguments, and each has exactly one.
 */
export interface GitEvents {
  'git:progress': [progress: GitProgress];
  'git:stateChanged': [change: GitStateChange];
  'git:credentialRequired': [wish: CredentialWish];
  'git:queueChanged': [queue: GitQueue & { readonly projectPath: string }];
  'git:opCompleted': [operation: FinishedGitOperation];
}

/**
 * Lists the kinds in the order of the parameters, with a question mark for the optional ones:
 * "git:push" takes a text, two optional texts, an optional flag and an optional record. The kinds
 * are coarser than the types. The side "ours" or "theirs" is only a "text" and the stage 1, 2 or 3
 * only a "number", so the allowed values do not follow from this table.
 */
export const gitArguments: ArgumentKinds<GitRequests> = {
  'git:branchAtPath': ['text'],
  'git:chatBranch': ['text', 'text'],
  'git:isRepo': ['text'],
  'git:init': ['text'],
  'git:status': ['text'],
  'git:statusFile': ['text', 'text'],
  'git:branches': ['text'],
  'git:branchesEnhanced': ['text', 'record?'],
  'git:compareBranches': ['text', 'text', 'text'],
  'git:compareBranchesDiff': ['text', 'text', 'text', 'text?'],
  'git:log': ['text', 'number?'],
  'git:logWithGraph': ['text', 'number?', 'number?'],
  'git:searchCommits': ['text', 'text', 'record?'],
  'git:commitDetails': ['text', 'text'],
  'git:commitDiff': ['text', 'text', 'text?'],
  'git:add': ['text', 'list'],
  'git:stageAll': ['text'],
  'git:unstage': ['text', 'list'],
  'git:unstageAll': ['text'],
  'git:discardFiles': ['text', 'list'],
  'git:commit': ['text', 'text', 'text?', 'text?', 'record?'],
  'git:commitSingleFile': ['text', 'text', 'text', 'text?', 'text?', 'record?'],
  'git:amendCommit': ['text', 'text?'],
  'git:getLastCommit': ['text'],
  'git:undoLastCommit': ['text'],
  'git:fileHistory': ['text', 'text'],
  'git:fileDiffAtCommit': ['text', 'text', 'text'],
  'git:fileAtRef': ['text', 'text', 'text'],
  'git:cherryPick': ['text', 'text'],
  'git:cherryPickSkip': ['text'],
  'git:cherryPickAbort': ['text'],
  'git:revertCommit': ['text', 'text', 'flag?'],
  'git:revertAbort': ['text'],
  'git:resetToCommit': ['text', 'text', 'text?'],
  'git:autoCommitCheckpoint': ['text'],
  'git:isCommitPushed': ['text', 'text'],
  'git:listTags': ['text'],
  'git:createTag': ['text', 'text', 'text?', 'text?'],
  'git:deleteTag': ['text', 'text'],
  'git:pushTag': ['text', 'text', 'text?'],
  'git:getTagDetails': ['text', 'text'],
  'git:rebase': ['text', 'text', 'record?'],
  'git:rebaseSkip': ['text'],
  'git:checkout': ['text', 'text'],
  'git:createBranch': ['text', 'text', 'text?'],
  'git:deleteBranch': ['text', 'text', 'flag?'],
  'git:deleteRemoteBranch': ['text', 'text'],
  'git:renameBranch': ['text', 'text', 'text'],
  'git:squashCommits': ['text', 'number', 'text'],
  'git:rewordCommit': ['text', 'text', 'text'],
  'git:dropCommit': ['text', 'text'],
  'git:rewriteCommitAuthor': ['text', 'text', 'record'],
  'git:reflog': ['text', 'number?'],
  'git:addRemote': ['text', 'text', 'text'],
  'git:removeRemote': ['text', 'text'],
  'git:renameRemote': ['text', 'text', 'text'],
  'git:setRemoteUrl': ['text', 'text', 'text'],
  'git:verifyCommitSignature': ['text', 'text'],
  'git:merge': ['text', 'text'],
  'git:pull': ['text', 'text?', 'text?', 'flag?'],
  'git:push': ['text', 'text?', 'text?', 'flag?', 'record?'],
  'git:setUpstream': ['text', 'text?', 'text?', 'text?'],
  'git:fetch': ['text', 'text?', 'flag?'],
  'git:discardChanges': ['text', 'text'],
  'git:discardHunk': ['text', 'text', 'text'],
  'git:stageHunk': ['text', 'text', 'text'],
  'git:stageLines': ['text', 'text', 'number', 'number'],
  'git:unstageHunk': ['text', 'text', 'text'],
  'git:unstageLines': ['text', 'text', 'number', 'number'],
  'git:diff': ['text', 'text', 'flag?'],
  'git:diffStat': ['text'],
  'git:remotes': ['text'],
  'git:stash': ['text', 'text?'],
  'git:stashPop': ['text'],
  'git:stashPopIndex': ['text', 'number'],
  'git:stashApply': ['text', 'number'],
  'git:stashDrop': ['text', 'number'],
  'git:stashList': ['text'],
  'git:stashListEnhanced': ['text'],
  'git:stashDetails': ['text', 'number'],
  'git:stashDiff': ['text', 'number', 'text?'],
  'git:getUser': ['text'],
  'git:setUser': ['text', 'text', 'text'],
  'git:getMergeState': ['text'],
  'git:getConflictContent': ['text', 'text'],
  'git:abortMerge': ['text'],
  'git:continueMerge': ['text', 'text?'],
  'git:markResolved': ['text', 'text', 'text'],
  'git:resolveBinaryConflict': ['text', 'text', 'text'],
  'git:resolveDeleteConflict': ['text', 'text', 'flag'],
  'git:getConflictBlobDataUrl': ['text', 'text', 'number'],
  'git:blame': ['text', 'text'],
  'git:blameRange': ['text', 'text', 'number', 'number'],
  'git:worktreeList': ['text'],
  'git:worktreeAdd': ['text', 'text', 'text?', 'flag?'],
  'git:worktreeRemove': ['text', 'text', 'flag?'],
  'git:worktreePrune': ['text'],
  'git:worktreeMove': ['text', 'text', 'text'],
  'git:worktreeLock': ['text', 'text', 'text?'],
  'git:worktreeUnlock': ['text', 'text'],
  'git:worktreeRepair': ['text', 'list?'],
  'git:clone': ['text', 'text', 'record?'],
  'git:configGet': ['text', 'text', 'text?'],
  'git:configSet': ['text', 'text', 'text', 'text?'],
  'git:configList': ['text', 'text?'],
  'git:ignoreList': ['text'],
  'git:ignoreAdd': ['text', 'text'],
  'git:ignoreRemove': ['text', 'text'],
  'git:attributesList': ['text'],
  'git:attributesSet': ['text', 'text', 'text'],
  'git:hooksList': ['text'],
  'git:hooksGet': ['text', 'text'],
  'git:hooksSet': ['text', 'text', 'text'],
  'git:hooksSetEnabled': ['text', 'text', 'flag'],
  'git:hooksDelete': ['text', 'text'],
  'git:hooksRun': ['text', 'text', 'list?'],
  'git:interactiveRebase': ['text', 'text', 'list'],
  'git:cancelOp': ['text'],
  'git:getState': ['text'],
  'git:storeCredential': ['text', 'text', 'text'],
  'git:listCredentialHosts': [],
  'git:deleteCredential': ['text'],
  'git:queueStatus': ['text'],
};
