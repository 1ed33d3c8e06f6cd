import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { stripVTControlCharacters } from 'node:util';
import { failure, type LoginPrompt, type Result } from '@brenvik/shared-types';
import { agentEnvironment } from '../agents/program/agentEnvironment';
import { findProgram } from '../agents/program/findProgram';
import { lastLineOf } from './programs';
import type { ConnectAnswer, Provider } from './provider';

const LONGEST_MS = 15 * 60_000;
/** What a program has for its own end, and for its last words after it. */
const END_MS = 2000;
/** The page's address is finished when something follows it. */
const ADDRESS = /https:\/\/[^\s"'<>]+(?=[\s"'<>])/g;
const DEVICE_CODE = /\bcode:?\s+([A-Z\d]{4}-[A-Z\d]{4,})(?=\s)/i;

export interface SignIn {
  /** Tells the address again, to a page that was not there before. */
  readonly tellAgain: () => void;
  readonly cancel: () => void;
  readonly submit: (code: string) => Result;
  readonly ended: Promise<ConnectAnswer>;
}

/** Runs the provider's own sign-in. The program opens the browser, and ends when the user has finished there. */
export async function startSignIn(
  { id: providerId, label, program, signInArguments = [], acceptsCode }: Provider,
  tell: (prompt: LoginPrompt) => void,
): Promise<SignIn> {
  const env = await agentEnvironment();
  const command = program && ((await findProgram(program)) ?? program);
  const child = spawn(command ?? '', signInArguments, { cwd: homedir(), env, windowsHide: true });
  let output = '';
  let complaint = '';
  let told: LoginPrompt = { providerId };
  let stopped: 'cancelled' | 'late' | undefined;
  function stop(reason: typeof stopped): void {
    stopped ??= reason;
    child.kill('SIGTERM');
    setTimeout(() => child.kill('SIGKILL'), END_MS).unref();
  }
  const timer = setTimeout(() => stop('late'), LONGEST_MS);

  function read(text: string): void {
    output = (output + stripVTControlCharacters(text)).slice(-20_000);
    const url = output.match(ADDRESS)?.at(-1);
    const deviceCode = DEVICE_CODE.exec(output)?.[1];
    if (!url || (url === told.url && deviceCode === told.deviceCode)) return;
    told = {
      ...{ providerId, url },
      ...(deviceCode && { deviceCode }),
      ...(acceptsCode && { acceptsCode }),
    };
    tell(told);
  }
  child.stdout.setEncoding('utf8').on('data', read);
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    complaint = (complaint + stripVTControlCharacters(text)).slice(-4000);
    read(text);
  });
  // A program that has ended reads no code. Its end says why.
  child.stdin.on('error', () => {});

  const ended = new Promise<ConnectAnswer>((resolve) => {
    child.on('error', () => resolve(failure(`The program of ${label} could not be started.`)));
    // A browser that the program has started can keep its output open.
    child.on('exit', () => {
      setTimeout(() => {
        child.stdout.destroy();
        child.stderr.destroy();
      }, END_MS).unref();
    });
    child.on('close', (code) => {
      if (stopped === 'cancelled') resolve(failure('Cancelled.', { errorKind: 'cancelled' }));
      else if (stopped) resolve(failure('The sign-in took too long. Try again.'));
      else if (code === 0) resolve({ success: true });
      else {
        // The last line may still be the request to open the address.
        const reason = lastLineOf(complaint.replaceAll(told.url ?? '\n', ''));
        resolve(failure(reason || 'Sign-in did not finish'));
      }
    });
  }).finally(() => clearTimeout(timer));

  return {
    tellAgain() {
      if (told.url) tell(told);
    },
    cancel: () => stop('cancelled'),
    submit(code) {
      const text = code.trim();
      if (!/^[!-~]{1,2000}$/.test(text)) return failure('This is not a sign-in code.');
      child.stdin.write(`${text}\n`);
      return { success: true };
    },
    ended,
  };
}
