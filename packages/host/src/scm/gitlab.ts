/*
 * Carries out the same `Forge` operations on one GitLab project, translating merge requests, notes
 * and pipelines into the pull request terms of the shared types. Some operations that take one
 * request at GitHub take several here: a review is sent piece by piece, and a merge by rebase
 * waits for a background job first. The diff is put together from separate file entries, and
 * `details` counts its added and removed lines from that same text.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { done, type Fields, failure, fieldsOf, type PullRequest } from '@brenvik/shared-types';
import { type Api, listOf, number, text } from './api';
import type { Forge } from './forge';

/**
 * `iid` is the number within the project, which the request paths use as well; GitLab's `id` is a
 * different number that counts across projects. Of the states only "opened" is renamed, so
 * "merged" remains a state of its own.
 */
const mergeRequest = (request: Fields): PullRequest => ({
  number: number(request.iid),
  title: text(request.title),
  author: { login: text(fieldsOf(request.author).username) },
  headRefName: text(request.source_branch),
  baseRefName: text(request.target_branch),
  updatedAt: text(request.updated_at),
  mergedAt: text(request.merged_at) || null,
  isDraft: request.draft === true,
  state: request.state === 'opened' ? 'open' : text(request.state),
});

/** GitLab's words for how a job ended, as everybody else says them. */
const ENDS: Readonly<Record<string, string>> = {
  success: 'success',
  failed: 'failure',
  canceled: 'cancelled',
  skipped: 'skipped',
};

/** git's own form, of which GitLab leaves out the lines that name the files. */
function fileDiff({ old_path, new_path, new_file, deleted_file, diff }: Fields): string {
  // For a new file "a.ts" the header reads "diff --git a/a.ts b/a.ts", "--- /dev/null", "+++
  // b/a.ts". For a deleted one the last line names /dev/null instead.
  const [before, after] = [text(old_path), text(new_path)];
  // The empty last entry ends each piece with exactly one line break, after the one GitLab may
  // have sent is cut off. `diff` can therefore join the files with nothing between them.
  return [
    `diff --git a/${before} b/${after}`,
    `--- ${new_file ? '/dev/null' : `a/${before}`}`,
    `+++ ${deleted_file ? '/dev/null' : `b/${after}`}`,
    text(diff).replace(/\n$/, ''),
    '',
  ].join('\n');
}

/**
 * With a pause of one second before each look, the wait lasts about 30 seconds plus the time of
 * the requests.
 */
const REBASE_TRIES = 30;

/** `repository` is "team/garden", or with more folders. */
export function createGitLab(api: Api, repository: string): Forge {
  // GitLab takes the whole project path as one segment, so the slashes must be encoded:
  // "team/garden" becomes "team%2Fgarden".
  const root = `/projects/${encodeURIComponent(repository)}`;
  const request = (id: number) => `${root}/merge_requests/${id}`;
  const outcome = async (answer: ReturnType<Api>) => {
    const { success, ...rest } = await answer;
    return success ? done : { success, ...(rest as { error: string }) };
  };
  async function diff(id: number) {
    const answer = await api(`${request(id)}/diffs?per_page=100`);
    return answer.success
      ? { success: true as const, diff: listOf(answer.data).map(fileDiff).join('') }
      : answer;
  }
  const comment = (id: number, body: string) =>
    outcome(api(`${request(id)}/notes`, { method: 'POST', body: { body } }));

  /** GitLab rebases in the background. */
  async function rebase(id: number) {
    // Success here means only that the rebase was accepted. How it ends has to be asked for below.
    const begun = await outcome(api(`${request(id)}/rebase`, { method: 'PUT' }));
    if (!begun.success) return begun;
    for (let tries = 0; tries < REBASE_TRIES; tries += 1) {
      await wait(1000);
      const answer = await api(`${request(id)}?include_rebase_in_progress=true`);
      if (!answer.success) return answer;
      const { rebase_in_progress, merge_error } = fieldsOf(answer.data);
      // Looked at before the progress flag, because a rebase that failed is no longer in progress
      // either and would otherwise pass as done.
      if (merge_error) return failure(`GitLab: ${text(merge_error)}`);
      if (!rebase_in_progress) return done;
    }
    return failure('GitLab is still rebasing. Merge again in a moment.');
  }

  return {
    diff,
    comment,
    async list(state) {
      // "closed" leaves out what was merged.
      const asked = state === 'open' ? 'opened' : 'all';
      const answer = await api(
        `${root}/merge_requests?state=${asked}&order_by=updated_at&sort=desc&per_page=100`,
      );
      if (!answer.success) return answer;
      // For "closed" the open ones are dropped after the page has been fetched, so fewer than 100
      // may remain. Merged requests stay in, as they do in GitHub's closed list.
      const prs = listOf(answer.data).map(mergeRequest);
      return {
        success: true,
        prs: state === 'closed' ? prs.filter((pull) => pull.state !== 'open') : prs,
      };
    },
    async details(id) {
      // Only the first answer is essential. If the diff fails, both line counts are 0, and without
      // the approvals `reviewDecision` is null.
      const [answer, changes, approvals] = await Promise.all([
        api(request(id)),
        diff(id),
        api(`${request(id)}/approvals`),
      ]);
      if (!answer.success) return answer;
      const fields = fieldsOf(answer.data);
      const lines = changes.success ? changes.diff.split('\n') : [];
      // The two patterns passed in skip the file headers: "+const a" counts as an addition, "+++
      // b/a.ts" does not, and likewise "--- a/a.ts" is no deletion.
      const count = (changed: RegExp) => lines.filter((line) => changed.test(line)).length;
      const { approved } = fieldsOf(approvals.success && approvals.data);
      return {
        success: true,
        details: {
          ...mergeRequest(fields),
          url: text(fields.web_url),
          additions: count(/^\+(?!\+\+ )/),
          deletions: count(/^-(?!-- )/),
          reviewDecision: approved === true ? 'APPROVED' : null,
          body: text(fields.description),
        },
      };
    },
    async checks(id) {
      // GitLab lists the newest pipeline first, so one entry is enough. Jobs of earlier pipelines
      // are not shown.
      const pipelines = await api(`${request(id)}/pipelines?per_page=1`);
      if (!pipelines.success) return pipelines;
      const [newest] = listOf(pipelines.data);
      // A project without pipelines is a normal case and gives an empty list, not a failure.
      if (!newest) return { success: true, checks: [] };
      const jobs = await api(`${root}/pipelines/${number(newest.id)}/jobs?per_page=100`);
      if (!jobs.success) return jobs;
      const checks = listOf(jobs.data).map(({ name, status }) => {
        // A job that is missing from `ENDS` keeps GitLab's word and has no conclusion: "running"
        // stays "running" with null, while "failed" becomes "completed" with "failure".
        const conclusion = ENDS[text(status)] ?? null;
        return { name: text(name), status: conclusion ? 'completed' : text(status), conclusion };
      });
      return { success: true, checks };
    },
    async source(id) {
      const answer = await api(request(id));
      if (!answer.success) return answer;
      const fields = fieldsOf(answer.data);
      // The merge request carries both project ids itself, so telling a fork needs no second
      // request.
      return {
        success: true,
        source: {
          ref: `refs/merge-requests/${id}/head`,
          branch: text(fields.source_branch),
          base: text(fields.target_branch),
          isFork: fields.source_project_id !== fields.target_project_id,
        },
      };
    },
    async review(id, event, body, comments) {
      // A request for changes is sent as an ordinary note, so without a text nothing of it would
      // reach GitLab. This is tested before anything is posted.
      if (event === 'REQUEST_CHANGES' && !body)
        return failure('GitLab needs a text that says what to change.');
      if (comments.length > 0) {
        const answer = await api(request(id));
        if (!answer.success) return answer;
        // These three commits tell GitLab which version of the diff a line number refers to. They
        // are fetched only when there are line comments.
        const { base_sha, start_sha, head_sha } = fieldsOf(fieldsOf(answer.data).diff_refs);
        // Comments are posted one by one in the given order. The first failure ends the review:
        // those already sent stay, and neither the closing text nor the approval follows.
        for (const { path, line, side, body: said } of comments) {
          const position = {
            ...{ position_type: 'text', base_sha, start_sha, head_sha },
            ...{ old_path: path, new_path: path },
            ...(side === 'LEFT' ? { old_line: line } : { new_line: line }),
          };
          const sent = await outcome(
            api(`${request(id)}/discussions`, { method: 'POST', body: { body: said, position } }),
          );
          if (!sent.success) return sent;
        }
      }
      const said = body ? await comment(id, body) : done;
      // Approval comes last, so it is given only after the comments and the text have arrived. An
      // empty text counts as sent.
      if (!said.success || event !== 'APPROVE') return said;
      return outcome(api(`${request(id)}/approve`, { method: 'POST' }));
    },
    async reviewComments(id) {
      const answer = await api(`${request(id)}/notes?per_page=100&sort=asc`);
      if (!answer.success) return answer;
      // Notes also include the general conversation and GitLab's own messages. Those have no
      // position in a file and are dropped.
      const comments = listOf(answer.data).flatMap((note) => {
        const { new_path, new_line, old_path, old_line } = fieldsOf(note.position);
        if (!new_path && !old_path) return [];
        const isNew = typeof new_line === 'number';
        return [
          {
            id: String(note.id),
            path: text(isNew ? new_path : old_path),
            line: number(isNew ? new_line : old_line),
            side: isNew ? ('RIGHT' as const) : ('LEFT' as const),
            body: text(note.body),
            author: { login: text(fieldsOf(note.author).username) },
            createdAt: text(note.created_at),
          },
        ];
      });
      return { success: true, comments };
    },
    async merge(id, method, deleteBranch) {
      // The merge request below can ask for squashing but not for rebasing, so the rebase must be
      // finished first. If it fails or takes too long, nothing is merged.
      const ready = method === 'rebase' ? await rebase(id) : done;
      if (!ready.success) return ready;
      const body = { squash: method === 'squash', should_remove_source_branch: deleteBranch };
      return outcome(api(`${request(id)}/merge`, { method: 'PUT', body }));
    },
    setOpen: (id, isOpen) =>
      outcome(
        api(request(id), { method: 'PUT', body: { state_event: isOpen ? 'reopen' : 'close' } }),
      ),
    async create({ title, body, base, head, draft }) {
      // An empty `base` means the project's default branch. If that lookup fails, its own error is
      // returned and nothing is created.
      let into = base;
      if (!into) {
        const answer = await api(root);
        if (!answer.success) return answer;
        into = text(fieldsOf(answer.data).default_branch);
      }
      // GitLab marks a draft by its title: "Fix gate" is sent as "Draft: Fix gate".
      const answer = await api(`${root}/merge_requests`, {
        method: 'POST',
        body: {
          title: draft ? `Draft: ${title}` : title,
          ...{ description: body, source_branch: head, target_branch: into },
        },
      });
      return answer.success
        ? { success: true, prNumber: number(fieldsOf(answer.data).iid) }
        : answer;
    },
    async labels() {
      const answer = await api(`${root}/labels?per_page=100`);
      if (!answer.success) return answer;
      // GitLab writes "#ff0000" where GitHub writes "ff0000". The sign is cut off so that both
      // give colours in the same form.
      const labels = listOf(answer.data).map(({ name, color }) => ({
        name: text(name),
        color: text(color).replace('#', ''),
      }));
      return { success: true, labels };
    },
    async collaborators() {
      // `/members/all` also includes people who have access through a parent group, whom
      // `/members` would leave out.
      const answer = await api(`${root}/members/all?per_page=100`);
      if (!answer.success) return answer;
      const collaborators = listOf(answer.data).map(({ username }) => ({ login: text(username) }));
      return { success: true, collaborators };
    },
  };
}
