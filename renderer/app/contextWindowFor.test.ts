/*
 * Pins one row for each rule that is easy to break. In "sonnet-11m" a digit stands before "1m", so
 * it is no million; "gemini-3-codex" matches two entries and the earlier one wins; a reported 0
 * falls back to the table.
 */
import { expect, test } from 'vitest';
import { contextWindowFor } from './contextWindowFor';

test.each([
  ['anthropic', 'sonnet', undefined, 200_000],
  ['anthropic', 'sonnet[1m]', undefined, 1_000_000],
  ['anthropic', 'sonnet-11m', undefined, 200_000],
  ['zai', 'glm-4', undefined, undefined],
  ['zai', 'GLM-4.6V', undefined, 128_000],
  ['zai', 'glm-4.6-1m', undefined, undefined],
  ['zai', 'glm-5.3-1m', undefined, 1_000_000],
  ['openai', 'gpt-5-codex', undefined, 272_000],
  ['openai', 'gpt-4.1?effort=high', undefined, 1_000_000],
  ['cursor', 'gemini-3-codex', undefined, 1_000_000],
  ['local', 'small', undefined, undefined],
  ['local', 'small', 8192, 8192],
  ['openai', 'gpt-4o', 0, 128_000],
])('the window of %s %s, told as %s, is %s', (providerId, modelId, reported, tokens) =>
  expect(contextWindowFor(providerId, modelId, reported)).toBe(tokens),
);
