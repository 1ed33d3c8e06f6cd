/*
 * Talks to an agent program over its message stream for as long as one conversation lasts, then
 * shuts it down. `askAcp` finds and starts the program, greets it, and hands the client to a
 * callback, while a loop beside it feeds the program's messages back into that client.
 * `readAcpAccount` is such a conversation: it opens a session and turns the reply into a list of
 * models. The helpers below it only reshape that reply and send nothing themselves. The loop has
 * to run before the greeting, because it is what settles the client's requests.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type ModelInfo, type ModelParameter, textOf } from '@brenvik/shared-types';
import {
  type AcpClient,
  AcpError,
  createAcpClient,
  NO_METHOD,
  SIGNED_OUT,
} from '../agents/acp/acpClient';
import { ACP_PROGRAMS } from '../agents/acp/acpPrograms';
import { optionOf } from '../agents/acp/acpSession';
import { findProgram } from '../agents/program/findProgram';
import { type Message, recordOf, startProgram } from '../agents/program/startProgram';
import { listOf } from '../agents/told';
import type { ProgramAccount } from './programAccount';

/** Some need seconds to start. Pages wait half a minute for models. */
const LONGEST_MS = 25_000;
/**
 * The limit on silence is the same for the three kinds, so the fixed 'model' that is passed at the
 * start makes no difference to it.
 */
const PATIENCE = {
  silenceMs: { model: LONGEST_MS, command: LONGEST_MS, user: LONGEST_MS },
  stepMs: 1000,
};

/**
 * Runs after the greeting. The program is finished once the promise settles, so the client must
 * not be kept for later.
 */
type Converse<T> = (client: AcpClient, capabilities: Message, folder: string) => Promise<T>;

/** Starts the program for requests that it answers without a model. */
export async function askAcp<T>(
  stateDir: string,
  providerId: string,
  apiKey: string | undefined,
  converse: Converse<T>,
): Promise<T> {
  const program = ACP_PROGRAMS[providerId];
  const command = program && (await findProgram(program.command));
  // A provider id that is not in the table ends here too, as `command` is then undefined.
  if (!command) throw new Error(`The program of "${providerId}" is not installed.`);
  const { args, keyVariable, authMethod } = program;
  // Some look through the folder in which they start.
  const folder = join(stateDir, 'empty');
  await mkdir(folder, { recursive: true });
  // The variable is set only when the program has one for keys and a key was given. Otherwise
  // nothing is added.
  const env = keyVariable && apiKey ? { [keyVariable]: apiKey } : {};
  const running = await startProgram({ command, args, folder, env }, () => 'model', PATIENCE);
  const client = createAcpClient(running);
  // Never resolves. Messages without a method are answers to our requests, those with a method and
  // an id are requests from the program and get refused, and notices without an id are dropped.
  // When the stream ends, it throws, which frees a caller who still waits for an answer.
  async function listen(): Promise<never> {
    for await (const message of running.messages) {
      const { id, method } = message;
      if (method === undefined) client.settle(message);
      else if (id !== undefined) client.refuse(id, NO_METHOD, 'This client cannot do that.');
    }
    throw new Error(`${program?.name} did not answer.`);
  }
  const listening = listen();
  try {
    const answer = client
      .greet(authMethod)
      .then((capabilities) => converse(client, capabilities, folder));
    // If the program ends early, `answer` could stay pending for good. The race then rejects
    // through `listening`.
    return await Promise.race([answer, listening]);
  } finally {
    // Finishing comes first, as it lets the message loop end. Without the catch below, the error
    // that the loop throws at its end would replace a good answer.
    running.finish();
    await listening.catch(() => {
      // It has ended as it should, or the caller knows the error.
    });
    await running.ended;
  }
}

/** Whether the program is signed in, and with which models. */
export async function readAcpAccount(
  stateDir: string,
  providerId: string,
  apiKey: string | undefined,
): Promise<ProgramAccount> {
  try {
    return await askAcp(stateDir, providerId, apiKey, async (client, capabilities, cwd) => {
      const session = await client.request('session/new', { cwd, mcpServers: [] });
      // Nobody will go on with this conversation.
      if (recordOf(capabilities.sessionCapabilities).delete) {
        const { sessionId } = session;
        // A failed deletion is ignored, since the account is already known from the session.
        await client.request('session/delete', { sessionId }).catch(() => {});
      }
      return { isSignedIn: true, models: acpModels(providerId, session) };
    });
  } catch (error) {
    // There are two signs of a missing sign-in: the code for it, or a failure of the
    // "authenticate" request with whatever code. Other errors go on to the caller, so that a
    // broken program does not look like a signed-out one.
    const isSignedOut =
      error instanceof AcpError && (error.code === SIGNED_OUT || error.method === 'authenticate');
    if (isSignedOut) return { isSignedIn: false, models: [] };
    throw error;
  }
}

/** Choices can be in groups. */
const choicesOf = (option: Message | undefined): Message[] =>
  listOf(option?.options).flatMap((choice) => (choice.options ? listOf(choice.options) : [choice]));

/**
 * Gives an empty list when the session has no such option or the option has no choices, so no
 * empty menu is shown.
 */
function thinkingParameter(session: Message): readonly ModelParameter[] {
  const option = optionOf(session, 'thought_level');
  const choices = choicesOf(option);
  if (!option || choices.length === 0) return [];
  const usual = String(option.currentValue);
  const options = choices.map(({ value, name }) => ({
    ...{ value: String(value), label: textOf(name) ?? String(value) },
    ...(value === usual && { isDefault: true }),
  }));
  return [
    {
      ...{ key: 'effort', kind: 'select', label: textOf(option.name) ?? 'Thinking' },
      ...{ defaultValue: usual, options },
    },
  ];
}

/**
 * Models come from the session's "model" option if there is one, and otherwise from
 * `availableModels`. That second list is still searched for the size of the window in both cases.
 */
function acpModels(providerId: string, session: Message): readonly ModelInfo[] {
  const { availableModels, currentModelId } = recordOf(session.models);
  const known = listOf(availableModels);
  const option = optionOf(session, 'model');
  const offered = option
    ? choicesOf(option).map(({ value, name }) => ({ id: String(value), name }))
    : known.map(({ modelId, name }) => ({ id: String(modelId), name }));
  const current = option?.currentValue ?? currentModelId;
  const parameters = thinkingParameter(session);
  // The sort is stable and only lifts the current model: a, b, c with b as the current one becomes
  // b, a, c.
  const models = offered
    // With "auto", Gemini asks a model before each prompt which one to use.
    .filter(({ id }) => providerId !== 'gemini' || id !== 'auto')
    .toSorted((one, other) => Number(other.id === current) - Number(one.id === current))
    .map(({ id, name }): ModelInfo => {
      const details = recordOf(known.find(({ modelId }) => modelId === id)?._meta);
      const size = details.totalContextTokens ?? details.contextLimit;
      return {
        ...{ id, label: textOf(name) ?? id, capabilities: { tools: true }, parameters },
        ...(typeof size === 'number' && { contextWindow: size }),
      };
    });
  // A program that names no models still gets one entry, so that there is something to choose.
  if (models.length > 0) return models;
  const label = ACP_PROGRAMS[providerId]?.name ?? providerId;
  return [{ id: 'default', label, capabilities: { tools: true }, parameters }];
}
