/*
 * Carries out the `Forge` operations on one GitHub repository through its REST API. Each method
 * builds a path below `root`, sends it through the `api` it was given, and either passes a failed
 * answer on as it is or reshapes the JSON into the shared types. Nothing is remembered between
 * calls, so `merge` and `create` look up the branches they need each time.
 */
import { done, type Fields, failure, fieldsOf, type PullRequest } from '@brenvik/shared-types';
import { type Api, listOf, number, text } from './api';
import type { Forge } from './forge';

/**
 * GitHub calls a merged pull request "closed" too, so `mergedAt` is what tells the two apart. It
 * is null, not '', when there was no merge.
 */
const pullRequest = (pull: Fields): PullRequest => ({
  number: number(pull.number),
  title: text(pull.title),
  author: { login: text(fieldsOf(pull.user).login) },
  headRefName: text(fieldsOf(pull.head).ref),
  baseRefName: text(fieldsOf(pull.base).ref),
  updatedAt: text(pull.updated_at),
  mergedAt: text(pull.merged_at) || null,
  isDraft: pull.draft === true,
  state: text(pull.state),
});

/** What each reviewer said last counts. */
function reviewDecision(reviews: readonly Fields[]): string | null {
  // Later entries overwrite earlier ones, which relies on GitHub listing reviews from oldest to
  // newest. A plain comment is passed over, so it does not undo an approval by the same person,
  // while "DISMISSED" is stored to replace the review that it cancels.
  const last = new Map<string, string>();
  for (const review of reviews) {
    const state = text(review.state);
    if (state === 'APPROVED' || state === 'CHANGES_REQUESTED' || state === 'DISMISSED')
      last.set(text(fieldsOf(review.user).login), state);
  }
  const states = [...last.values()];
  // The order of this list is the priority: one request for changes outweighs any number of
  // approvals. If only dismissed reviews are left, the result is null.
  return ['CHANGES_REQUESTED', 'APPROVED'].find((state) => states.includes(state)) ?? null;
}

/** `repository` is "team/garden". */
export function createGitHub(api: Api, repository: string): Forge {
  const root = `/repos/${repository}`;
  const pull = (id: number) => `${root}/pulls/${id}`;
  // Strips `text` and `data` from an answer, for operations whose callers need only success or the
  // error.
  const outcome = async (answer: ReturnType<Api>) => {
    const { success, ...rest } = await answer;
    return success ? done : { success, ...(rest as { error: string }) };
  };
  async function source(id: number) {
    const answer = await api(pull(id));
    if (!answer.success) return answer;
    const { head, base } = fieldsOf(answer.data);
    // A side without a repository gives 0. The head of a pull request whose fork was deleted thus
    // still differs from the base and counts as a fork.
    const repo = (side: unknown) => number(fieldsOf(fieldsOf(side).repo).id);
    return {
      success: true as const,
      source: {
        ref: `refs/pull/${id}/head`,
        branch: text(fieldsOf(head).ref),
        base: text(fieldsOf(base).ref),
        isFork: repo(head) !== repo(base),
      },
    };
  }
  async function defaultBranch() {
    const answer = await api(root);
    // A failed lookup gives '', which `create` reports as an unknown branch.
    return answer.success ? text(fieldsOf(answer.data).default_branch) : '';
  }

  return {
    source,
    async list(state) {
      const answer = await api(
        `${root}/pulls?state=${state}&sort=updated&direction=desc&per_page=100`,
      );
      return answer.success ? { success: true, prs: listOf(answer.data).map(pullRequest) } : answer;
    },
    async details(id) {
      // Both requests run at once, but only the first is essential: if the reviews fail, the
      // details still come, with `reviewDecision` null.
      const [answer, reviews] = await Promise.all([
        api(pull(id)),
        api(`${pull(id)}/reviews?per_page=100`),
      ]);
      if (!answer.success) return answer;
      const fields = fieldsOf(answer.data);
      return {
        success: true,
        details: {
          ...pullRequest(fields),
          url: text(fields.html_url),
          additions: number(fields.additions),
          deletions: number(fields.deletions),
          reviewDecision: reviews.success ? reviewDecision(listOf(reviews.data)) : null,
          body: text(fields.body),
        },
      };
    },
    async diff(id) {
      // The same path as in `details`; the Accept header makes GitHub send a diff. It is not JSON,
      // so the result is taken from `text` and not from `data`.
      const answer = await api(pull(id), { accept: 'application/vnd.github.diff' });
      return answer.success ? { success: true, diff: answer.text } : answer;
    },
    async checks(id) {
      // Checks belong to a commit, not to a pull request, so the newest commit has to be found
      // first.
      const answer = await api(pull(id));
      if (!answer.success) return answer;
      const commit = `${root}/commits/${text(fieldsOf(fieldsOf(answer.data).head).sha)}`;
      // GitHub keeps two kinds of results: check runs, as Actions makes them, and the older commit
      // statuses. Both are read and merged into one list.
      const [runs, statuses] = await Promise.all([
        api(`${commit}/check-runs?per_page=100`),
        api(`${commit}/status?per_page=100`),
      ]);
      // Without check runs the whole call fails, whereas a failed status request merely leaves its
      // part of the list empty.
      if (!runs.success) return runs;
      // Keyed by name, so a name shows up once. Statuses come after the check runs and win when
      // both use the same name.
      const byName = new Map(
        [
          ...listOf(fieldsOf(runs.data).check_runs).map((run) => ({
            name: text(run.name),
            status: text(run.status),
            conclusion: text(run.conclusion) || null,
          })),
          ...listOf(statuses.success && fieldsOf(statuses.data).statuses).map((status) => {
            const state = text(status.state);
            // Puts a status into the words of check runs: "error" becomes completed with
            // "failure", "success" becomes completed with "success", and "pending" has no
            // conclusion yet.
            const conclusion = state === 'error' ? 'failure' : state;
            return {
              name: text(status.context),
              status: state === 'pending' ? 'pending' : 'completed',
              conclusion: state === 'pending' ? null : conclusion,
            };
          }),
        ].map((check) => [check.name, check]),
      );
      return { success: true, checks: [...byName.values()] };
    },
    // To GitHub a pull request is also an issue with the same number, and its general conversation
    // is found there. The `/pulls` comments are the ones tied to lines.
    comment: (id, body) =>
      outcome(api(`${root}/issues/${id}/comments`, { method: 'POST', body: { body } })),
    // Verdict, text and line comments travel in one request. An empty text is left out, and a
    // comment without a side is placed on the new version of the file.
    review: (id, event, body, comments) =>
      outcome(
        api(`${pull(id)}/reviews`, {
          method: 'POST',
          body: {
            event,
            ...(body && { body }),
            comments: comments.map(({ path, line, side = 'RIGHT', body: said }) => ({
              ...{ path, line, side, body: said },
            })),
          },
        }),
      ),
    async reviewComments(id) {
      const answer = await api(`${pull(id)}/comments?per_page=100`);
      if (!answer.success) return answer;
      // `line` is null once later commits have made a comment outdated; `original_line` then tells
      // where it was written.
      const comments = listOf(answer.data).map((comment) => ({
        id: String(comment.id),
        path: text(comment.path),
        line: number(comment.line ?? comment.original_line),
        side: comment.side === 'LEFT' ? ('LEFT' as const) : ('RIGHT' as const),
        body: text(comment.body),
        author: { login: text(fieldsOf(comment.user).login) },
        createdAt: text(comment.created_at),
      }));
      return { success: true, comments };
    },
    async merge(id, method, deleteBranch) {
      // Read before merging, so that a failed lookup stops the operation while nothing has changed
      // yet.
      const found = await source(id);
      if (!found.success) return found;
      const merged = await outcome(
        api(`${pull(id)}/merge`, { method: 'PUT', body: { merge_method: method } }),
      );
      const { branch, isFork } = found.source;
      // A fork's branch lives in another repository, and the same name here could belong to
      // unrelated work. The default branch is asked for only if the earlier conditions hold.
      if (merged.success && deleteBranch && !isFork && branch !== (await defaultBranch())) {
        // The merge counts; a branch that stays is no failure.
        await api(`${root}/git/refs/heads/${encodeURI(branch)}`, { method: 'DELETE' });
      }
      return merged;
    },
    setOpen: (id, isOpen) =>
      outcome(api(pull(id), { method: 'PATCH', body: { state: isOpen ? 'open' : 'closed' } })),
    async create({ title, body, base, head, draft }) {
      // An empty `base` means the default branch. When a base is given, the extra request is not
      // made.
      const into = base || (await defaultBranch());
      if (!head || !into) return failure('It is not known which branch to merge, and into which.');
      const answer = await api(`${root}/pulls`, {
        method: 'POST',
        body: { title, body, head, base: into, draft: draft === true },
      });
      if (answer.success) return { success: true, prNumber: number(fieldsOf(answer.data).number) };
      // GitHub says only that the field "head" is invalid.
      const isMissing =
        /validation failed/i.test(answer.error) && !/already exists/i.test(answer.error);
      // The hint to push is added only for a failed validation. If the pull request already
      // exists, pushing would not help, so GitHub's own text is passed on.
      return isMissing ? failure(`${answer.error} Push "${head}" first.`) : answer;
    },
    async labels() {
      const answer = await api(`${root}/labels?per_page=100`);
      if (!answer.success) return answer;
      const labels = listOf(answer.data).map(({ name, color }) => ({
        name: text(name),
        color: text(color),
      }));
      return { success: true, labels };
    },
    async collaborators() {
      const answer = await api(`${root}/collaborators?per_page=100`);
      if (!answer.success) return answer;
      const collaborators = listOf(answer.data).map(({ login }) => ({ login: text(login) }));
      return { success: true, collaborators };
    },
  };
}
