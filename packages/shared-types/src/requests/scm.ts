/*
 * Describes the requests by which a client signs in to a code hosting provider and works with the
 * pull requests of a project. Signing in takes either a token or a device flow, where one request
 * starts the flow and hands out a code, another waits for the outcome and a third cancels. The
 * pull request calls take the project path and mostly a number, and report failure through Result.
 * Conflicts are handled file by file, with separate requests to read a file, hand in its resolved
 * text, commit and push. The table at the end repeats the parameters as kinds that can be checked
 * at run time.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/** "github", "gitlab". */
export type ScmProviderId = 'github' | 'gitlab';
/**
 * The type does not tie the optional fields to `connected`, so a reader has to expect a connected
 * account without a login.
 */
export interface ScmAccount {
  readonly provider: ScmProviderId;
  readonly connected: boolean;
  readonly login?: string;
  readonly error?: string;
}
/**
 * The answer that starts a device flow. The user enters `userCode` on the page at
 * `verificationUri`, while the matching await request waits for the result.
 */
export interface DeviceCode {
  readonly userCode: string;
  readonly verificationUri: string;
  /**
   * A duration, not a point in time: 900 means that the code is valid for 15 minutes from when it
   * was issued.
   */
  readonly expiresInSeconds: number;
}
interface Person {
  readonly login: string;
}
/**
 * The short form that a list answers. Fields that only a single opened pull request needs are in
 * PullRequestDetails, so a list row cannot rely on them.
 */
export interface PullRequest {
  readonly number: number;
  readonly title: string;
  readonly author: Person;
  readonly headRefName: string;
  readonly baseRefName: string;
  readonly updatedAt: string;
  /**
   * Null as long as the pull request is not merged, which includes one that was closed without
   * merging.
   */
  readonly mergedAt: string | null;
  readonly isDraft: boolean;
  /**
   * Plain text, so the compiler does not catch a misspelled comparison. The filter of
   * "scm:listPRs" is a separate, fixed set of names.
   */
  readonly state: string;
}
export interface PullRequestDetails extends PullRequest {
  readonly url: string;
  readonly additions: number;
  readonly deletions: number;
  readonly reviewDecision: string | null;
  readonly body: string;
}
/**
 * Both texts are open-ended, so code that shows a check needs a fallback for values it does not
 * know.
 */
export interface PullRequestCheck {
  readonly name: string;
  readonly status: string;
  /**
   * Null when there is no outcome to report, so null must not be counted as a success.
   */
  readonly conclusion: string | null;
}
/**
 * Serves both directions: "scm:submitReviewWithComments" sends these and "scm:getPRReviewComments"
 * answers them. That is why `id`, `author` and `createdAt` are optional, as a new comment can be
 * written without them.
 */
export interface ReviewComment {
  readonly id?: string;
  readonly path: string;
  readonly line: number;
  /**
   * In a diff, LEFT is the old version of the file and RIGHT the new one. The same line number can
   * mean different text on each side.
   */
  readonly side?: 'LEFT' | 'RIGHT';
  readonly body: string;
  readonly author?: Person;
  readonly createdAt?: string;
}
export type ReviewEvent = 'APPROVE' | 'REQUEST_CHANGES' | 'COMMENT';
/**
 * Only the title is required. The run-time kind for this input is just "record", so it does not
 * describe the fields inside.
 */
export interface NewPullRequest {
  readonly title: string;
  readonly body?: string;
  /** The default is the repository's default branch. */
  readonly base?: string;
  readonly head?: string;
  readonly draft?: boolean;
}

/** Each request goes to the provider that was detected or selected for the project. */
export interface ScmRequests {
  'scm:listProviders': () => readonly ScmAccount[];
  'scm:getStatus': () => readonly ScmAccount[];
  'scm:githubCheckCli': () => { readonly installed: boolean; readonly signedIn: boolean };
  'scm:githubStartDeviceFlow': () => Result<DeviceCode>;
  'scm:githubCancelDeviceFlow': () => void;
  'scm:githubAwaitDeviceFlow': () => Result<{ readonly login?: string }>;
  'scm:githubConnectWithPat': (token: string) => Result<{ readonly login?: string }>;
  'scm:gitlabStartDeviceFlow': () => Result<DeviceCode>;
  'scm:gitlabCancelDeviceFlow': () => void;
  'scm:gitlabAwaitDeviceFlow': () => Result<{ readonly login?: string }>;
  'scm:gitlabConnectWithPat': (token: string) => Result<{ readonly login?: string }>;
  'scm:disconnect': (provider: ScmProviderId) => Result;
  'scm:getActiveProvider': (projectPath: string) => ScmProviderId | null;
  'scm:setActiveProvider': (projectPath: string, provider: ScmProviderId | null) => Result;
  'scm:listPRs': (
    projectPath: string,
    state: 'open' | 'closed' | 'all',
  ) => Result<{ readonly prs: readonly PullRequest[] }>;
  'scm:getPRDetails': (
    projectPath: string,
    number: number,
  ) => Result<{ readonly details: PullRequestDetails }>;
  'scm:getPRDiff': (projectPath: string, number: number) => Result<{ readonly diff: string }>;
  'scm:getPRChecks': (
    projectPath: string,
    number: number,
  ) => Result<{ readonly checks: readonly PullRequestCheck[] }>;
  'scm:addComment': (projectPath: string, number: number, body: string) => Result;
  'scm:submitReview': (
    projectPath: string,
    number: number,
    event: ReviewEvent,
    body?: string,
  ) => Result;
  'scm:mergePR': (
    projectPath: string,
    number: number,
    method: 'squash' | 'merge' | 'rebase',
    deleteBranch?: boolean,
  ) => Result;
  'scm:closePR': (projectPath: string, number: number) => Result;
  'scm:reopenPR': (projectPath: string, number: number) => Result;
  'scm:submitReviewWithComments': (
    projectPath: string,
    number: number,
    event: ReviewEvent,
    body: string,
    comments: readonly ReviewComment[],
  ) => Result;
  'scm:getPRReviewComments': (
    projectPath: string,
    number: number,
  ) => Result<{ readonly comments: readonly ReviewComment[] }>;
  'scm:checkoutPRBranch': (projectPath: string, number: number) => Result;
  'scm:getPRConflicts': (
    projectPath: string,
    number: number,
  ) => Result<{ readonly files: readonly string[] }>;
  'scm:getPRConflictContent': (
    projectPath: string,
    number: number,
    filePath: string,
  ) => Result<{ readonly content: string }>;
  'scm:resolvePRConflict': (
    projectPath: string,
    number: number,
    filePath: string,
    resolvedContent: string,
  ) => Result;
  'scm:commitPRResolution': (projectPath: string, number: number, message?: string) => Result;
  'scm:pushPRResolution': (projectPath: string, number: number) => Result;
  /** The branch has to be pushed before. */
  'scm:createPR': (
    projectPath: string,
    input: NewPullRequest,
  ) => Result<{ readonly prNumber?: number }>;
  'scm:getRepoLabels': (
    projectPath: string,
  ) => Result<{ readonly labels: readonly { readonly name: string; readonly color?: string }[] }>;
  'scm:getRepoCollaborators': (
    projectPath: string,
  ) => Result<{ readonly collaborators: readonly Person[] }>;
}

/**
 * The kinds stand in parameter order, and a changed signature needs its row changed too. For
 * example, "scm:mergePR" with "/garden", 7, "squash" and true fits text, number, text and an
 * optional flag. A fixed set of names such as the merge method is only "text" here, so the kind
 * does not list the allowed values. "scm:setActiveProvider" uses "text|null" because null is a
 * value of its own there, not a missing argument.
 */
export const scmArguments: ArgumentKinds<ScmRequests> = {
  'scm:listProviders': [],
  'scm:getStatus': [],
  'scm:githubCheckCli': [],
  'scm:githubStartDeviceFlow': [],
  'scm:githubCancelDeviceFlow': [],
  'scm:githubAwaitDeviceFlow': [],
  'scm:githubConnectWithPat': ['text'],
  'scm:gitlabStartDeviceFlow': [],
  'scm:gitlabCancelDeviceFlow': [],
  'scm:gitlabAwaitDeviceFlow': [],
  'scm:gitlabConnectWithPat': ['text'],
  'scm:disconnect': ['text'],
  'scm:getActiveProvider': ['text'],
  'scm:setActiveProvider': ['text', 'text|null'],
  'scm:listPRs': ['text', 'text'],
  'scm:getPRDetails': ['text', 'number'],
  'scm:getPRDiff': ['text', 'number'],
  'scm:getPRChecks': ['text', 'number'],
  'scm:addComment': ['text', 'number', 'text'],
  'scm:submitReview': ['text', 'number', 'text', 'text?'],
  'scm:mergePR': ['text', 'number', 'text', 'flag?'],
  'scm:closePR': ['text', 'number'],
  'scm:reopenPR': ['text', 'number'],
  'scm:submitReviewWithComments': ['text', 'number', 'text', 'text', 'list'],
  'scm:getPRReviewComments': ['text', 'number'],
  'scm:checkoutPRBranch': ['text', 'number'],
  'scm:getPRConflicts': ['text', 'number'],
  'scm:getPRConflictContent': ['text', 'number', 'text'],
  'scm:resolvePRConflict': ['text', 'number', 'text', 'text'],
  'scm:commitPRResolution': ['text', 'number', 'text?'],
  'scm:pushPRResolution': ['text', 'number'],
  'scm:createPR': ['text', 'record'],
  'scm:getRepoLabels': ['text'],
  'scm:getRepoCollaborators': ['text'],
};
