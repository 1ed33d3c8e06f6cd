/*
 * Runs whole chat turns with a scripted model that refuses tools, and checks what becomes of the
 * changes written in its reply. `suggest` sets up a repository and a host and waits for the turn
 * to end; the tests then decide on the action or apply the patch, and read the files back. A
 * single deletion or new file becomes an action to approve, while an edit or several changes
 * become a patch.
 */
import { existsSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { RequestedAction } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { runAgent } from '../agents/runAgent';
import { startState } from '../state/startState';
import { repository } from '../test/repository';
import { type ScriptedAnswer, startScriptedModel } from '../test/scriptedModel.mjs';
import { startTestHost } from '../test/testHost';
import { startChatFiles } from './startChatFiles';
import { startChatTurns } from './startChatTurns';

/** A turn of a model that cannot call tools. The request names the file that the user selected. */
async function suggest(reply: string, { stopAfter = '', delay = 0 } = {}) {
  // The first request is refused because of its tools. The second answer is tied to words of the
  // prompt that follows without them.
  const model = await startScriptedModel([
    { status: 400, error: { message: 'loopback does not support tools' } },
    { when: 'You have no tools', text: reply, delay } satisfies ScriptedAnswer,
  ]);
  onTestFinished(model.close);
  const stateDir = temporaryFolder();
  // Called again by a test, it opens another host on the same state folder, as after a restart.
  const start = () =>
    startTestHost({
      stateDir,
      services: [
        startState,
        (core) =>
          startChatTurns(core, (order) => runAgent({ ...order, access: { url: model.url } })),
        startChatFiles,
      ],
    });
  const host = start();
  const project = repository();
  // A link that leads out of the project, for the case that writes to `out/x.md`.
  symlinkSync(temporaryFolder(), join(project.path, 'out'));
  // `notes.md` has Windows line breaks, which an edit must keep. `old.md` is not among the
  // selected files, so the model never reads it.
  project.commit({ 'notes.md': 'water\r\nbeans\r\n', 'old.md': 'old\n', 'run.sh': 'ls\n' });
  const turn = host.invoke('providers:chat', {
    ...{ requestId: 'one', sessionId: 'chat', providerId: 'local', modelId: 'loopback' },
    ...{ cwd: project.path, projectPath: project.path, permissionMode: 'ask-before-change' },
    messages: [{ role: 'user', content: 'Change it.\n\nSelected files:\n- @notes.md' }],
  });
  // Waits until the pages have heard this text, so that the stop surely comes after the reply has
  // begun.
  if (stopAfter) {
    await vi.waitFor(() => expect(JSON.stringify(host.heard)).toContain(stopAfter));
    await host.invoke('providers:cancelChat', 'one');
  }
  const answer = await turn;
  const read = (name: string) => readFileSync(join(project.path, name), 'utf8');
  // By default only the request's ID is sent. A test can add false details in `action`, or decide
  // through the `invoke` of another host.
  const resolve = (
    decision: 'approve' | 'reject' = 'approve',
    action: Partial<RequestedAction> = {},
    { invoke } = host,
  ) =>
    invoke('providers:resolveChatAction', {
      ...{ projectPath: project.path, sessionId: 'chat', decision },
      action: { requestId: 'one', ...action } as RequestedAction,
    });
  return { ...host, answer, project, read, resolve, start, model };
}
/**
 * The closing tag follows at once, so the file ends with a line break only if `content` does.
 */
const write = (path: string, content: string) =>
  `<brenvik-write path="${path}">\n${content}</brenvik-write>`;

// The block stands in a code fence, and the reply that is left must show neither of them.
test('a model without tools asks for a new file, which comes once the user allows it, and only once', async () => {
  const { answer, read, resolve, heard, start, invoke, project } = await suggest(
    `I plan peas.\n\n\`\`\`xml\n${write('plans/peas.md', 'peas\n')}\n\`\`\``,
  );
  expect(answer).toMatchObject({
    content: 'I plan peas.',
    requestedAction: { kind: 'file-write', targetPath: 'plans/peas.md' },
  });
  // Until the user decides, the new file exists only in the stored action.
  expect(project.git('status', '--porcelain')).toBe('');

  // What the caller says of the action counts for nothing, and the service may have started anew.
  const forged = { targetPath: 'old.md', kind: 'delete' } as const;
  const done = { success: true, confirmation: 'Created plans/peas.md.' };
  expect(await resolve('approve', forged, start())).toEqual(done);
  expect([read('plans/peas.md'), read('old.md')]).toEqual(['peas\n', 'old\n']);
  // The user's own text now stands in the created file. Two more approvals at the same time must
  // repeat the first outcome without writing "peas" over it.
  project.write({ 'plans/peas.md': 'mine\n' });
  expect(await Promise.all([resolve(), resolve()])).toEqual([done, done]);
  expect(await resolve('reject')).toMatchObject({ success: false });
  expect(read('plans/peas.md')).toBe('mine\n');

  // With its chat, the stored action goes too, so the approval that was just confirmed again is
  // now unknown.
  await invoke('chat:saveSessions', project.path, { upsert: [], remove: ['chat'] });
  expect(await resolve()).toMatchObject({ success: false });
  expect(await invoke('providers:chatPending')).toEqual([]);
  // Covers what was sent while the reply streamed in, not only the final text.
  expect(JSON.stringify(heard)).not.toContain('brenvik-write');
});

test('an edit of a selected file is a patch in its own form, and can be undone', async () => {
  const { answer, read, invoke, project, model } = await suggest(
    write('notes.md', 'water\nbeans\npeas\n'),
  );
  // The request is searched as JSON, where a line break is written as an escape; hence the doubled
  // backslashes.
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain('water\\r\\nbeans');
  expect(answer.content).toBe('I suggest this change.');
  const { files = [], patch = '' } = answer.proposal ?? {};
  // One line added and none removed: had the edit lost the Windows line breaks, the first two
  // lines would count as changed too.
  expect(files).toEqual([{ id: 'notes.md', path: 'notes.md', added: 1, removed: 0 }]);
  const applied = await invoke('providers:applyChatPatch', project.path, patch, files);
  expect(read('notes.md')).toBe('water\r\nbeans\r\npeas\r\n');
  if (!applied.success) throw new Error(applied.error);
  expect(await invoke('providers:undoChatPatch', project.path, applied)).toEqual({ success: true });
  expect(read('notes.md')).toBe('water\r\nbeans\r\n');
});

test('what changed since the user was asked is left alone', async () => {
  const { resolve, project, read, answer } = await suggest('<brenvik-delete path="old.md"/>');
  expect(answer).toMatchObject({
    content: 'I suggest this change.',
    requestedAction: { kind: 'delete', mode: 'file', targetPath: 'old.md' },
  });
  // The content no longer matches the name that was stored with the proposal, so the deletion is
  // skipped.
  project.write({ 'old.md': 'mine\n' });
  expect(await resolve()).toEqual({ success: false, error: 'old.md has changed since.' });
  expect(read('old.md')).toBe('mine\n');
});

test('a line is removed by its content, and a declined action touches nothing', async () => {
  const line = '<brenvik-delete path="notes.md" line="1"/>';
  const allowed = await suggest(line);
  allowed.project.write({ 'notes.md': 'water\r\nbeans\r\npeas\r\n' });
  expect(await allowed.resolve()).toMatchObject({ confirmation: 'Removed line 1 from notes.md.' });
  expect(allowed.read('notes.md')).toBe('beans\r\npeas\r\n');

  allowed.stop();

  const declined = await suggest(line);
  expect(await declined.resolve('reject')).toEqual({ success: true });
  // A rejection is final; approving afterwards does not bring the action back.
  expect(await declined.resolve()).toMatchObject({ success: false });
  expect(declined.read('notes.md')).toBe('water\r\nbeans\r\n');
});

test('several changes are a patch, of which the user keeps some files', async () => {
  const { answer, invoke, project, read } = await suggest(
    `${write('notes.md', 'dry\n')}\n${write('new/plan.md', 'peas\n')}\n<brenvik-delete path="old.md"/>`,
  );
  const { files = [], patch = '', live } = answer.proposal ?? {};
  expect([files.map(({ path }) => path), live]).toEqual([
    ['notes.md', 'new/plan.md', 'old.md'],
    undefined,
  ]);
  expect(project.git('status', '--porcelain')).toBe('');
  // The patch is handed over whole, and the list of files decides which parts of it are applied.
  const chosen = files.filter(({ path }) => path !== 'notes.md');
  expect(await invoke('providers:applyChatPatch', project.path, patch, chosen)).toMatchObject({
    success: true,
  });
  expect([read('new/plan.md'), read('notes.md'), existsSync(join(project.path, 'old.md'))]).toEqual(
    ['peas\n', 'water\r\nbeans\r\n', false],
  );
});

test('a stop while the model still writes asks for nothing', async () => {
  // The reply holds a complete block, but the stop comes while it is still being written, so
  // neither an action nor a patch may follow.
  const { answer, project } = await suggest(`I water the beans now. ${write('peas.md', 'x')}`, {
    ...{ stopAfter: 'water', delay: 300 },
  });
  expect(answer).toMatchObject({ success: false, errorKind: 'cancelled' });
  expect([answer.requestedAction, answer.proposal]).toEqual([undefined, undefined]);
  expect(project.git('status', '--porcelain')).toBe('');
});

// The first five rows are refused with a reason. The last two hold no complete block and must
// reach the user as plain text, even a lone "<" at the very end.
test.each([
  ['a file outside', write('../out.md', 'x'), 'is no file of this project'],
  ["git's data", write('.git/hooks/pre-commit', 'x'), 'is no file of this project'],
  ['a way out through a link', write('out/x.md', 'x'), 'is no file of this project'],
  ['a file that it has not read', write('old.md', 'x'), 'has not read "old.md"'],
  ['a file that is not there', '<brenvik-delete path="gone.md"/>', 'no file "gone.md"'],
  ['half a block', '<brenvik-write path="notes.md">\nwat', '<brenvik-write path="notes.md">'],
  ['HTML', 'Use <b>bold</b> text, or `<', 'Use <b>bold</b> text, or `<'],
])('%s changes nothing, and the user reads why', async (_, reply, told) => {
  const { answer, resolve } = await suggest(`Look. ${reply}`);
  expect(answer.requestedAction).toBeUndefined();
  expect(answer.content).toContain(told);
  expect(await resolve()).toMatchObject({ success: false });
});
