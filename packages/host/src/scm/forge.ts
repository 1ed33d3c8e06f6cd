import type {
  NewPullRequest,
  PullRequest,
  PullRequestCheck,
  PullRequestDetails,
  Result,
  ReviewComment,
  ReviewEvent,
} from '@brenvik/shared-types';

/** Where the commits of a pull request are. Its branch is named by strangers. */
export interface PullRequestSource {
  /** What the provider calls its newest commit in the repository that it wants to change. */
  readonly ref: string;
  readonly branch: string;
  readonly base: string;
  readonly isFork: boolean;
}

/** One repository at GitHub or GitLab. Each speaks of pull requests in its own words. */
export interface Forge {
  list(state: 'open' | 'closed' | 'all'): Promise<Result<{ readonly prs: readonly PullRequest[] }>>;
  details(number: number): Promise<Result<{ readonly details: PullRequestDetails }>>;
  diff(number: number): Promise<Result<{ readonly diff: string }>>;
  checks(number: number): Promise<Result<{ readonly checks: readonly PullRequestCheck[] }>>;
  source(number: number): Promise<Result<{ readonly source: PullRequestSource }>>;
  comment(number: number, body: string): Promise<Result>;
  review(
    number: number,
    event: ReviewEvent,
    body: string,
    comments: readonly ReviewComment[],
  ): Promise<Result>;
  reviewComments(number: number): Promise<Result<{ readonly comments: readonly ReviewComment[] }>>;
  merge(
    number: number,
    method: 'squash' | 'merge' | 'rebase',
    deleteBranch: boolean,
  ): Promise<Result>;
  setOpen(number: number, isOpen: boolean): Promise<Result>;
  create(input: NewPullRequest): Promise<Result<{ readonly prNumber?: number }>>;
  labels(): Promise<
    Result<{ readonly labels: readonly { readonly name: string; readonly color?: string }[] }>
  >;
  collaborators(): Promise<
    Result<{ readonly collaborators: readonly { readonly login: string }[] }>
  >;
}
