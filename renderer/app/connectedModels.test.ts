/*
 * Plays one long session on fake time against a fake bridge and counts how often the list is read.
 * The steps lean on each other: the module keeps its cache, its retry timer and the growing delay
 * between them, so each block starts from the state that the one before left.
 */
import { expect, test, vi } from 'vitest';
import { invalidateModelCache, loadConnectedModels, onConnectedModels } from './connectedModels';
import { installFakeBridge } from './testing/fakeBridge';

const listOf = (...ids: string[]) =>
  ids.map((id) => ({ providerId: 'local', providerLabel: 'Local', model: { id, label: id } }));
const idsOf = (models: readonly { readonly modelId: string }[]) =>
  models.map(({ modelId }) => modelId);

test('all pickers share one list, which is read again when it is empty, old or outdated', async () => {
  vi.useFakeTimers();
  const fake = installFakeBridge({ 'providers.listConnectedModels': [] });
  const reads = () => fake.callsOf('providers.listConnectedModels').length;
  const shown: string[][] = [];
  const stop = onConnectedModels((models) => shown.push(idsOf(models)));

  await Promise.all([loadConnectedModels(), loadConnectedModels()]);
  expect(reads()).toBe(1);
  // Each empty answer doubles the wait, from 5 s up to the cap of 60 s: 80 would follow 40, but 60
  // does.
  for (const seconds of [5, 10, 20, 40, 60, 60]) {
    const before = reads();
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
    expect(reads()).toBe(before);
    await vi.advanceTimersByTimeAsync(1);
    expect(reads()).toBe(before + 1);
  }

  fake.answer('providers.listConnectedModels', listOf('a'));
  await vi.advanceTimersByTimeAsync(60_000);
  const found = reads();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(idsOf(await loadConnectedModels())).toEqual(['a']);
  expect(reads()).toBe(found);
  // The list is now 30 + 31 = 61 s old, past the limit of 60 s.
  await vi.advanceTimersByTimeAsync(31_000);
  await loadConnectedModels();
  expect(reads()).toBe(found + 1);

  // A slow old answer does not replace the newer one.
  let answerSlowly = (_list: unknown) => {};
  const slow = new Promise((resolve) => {
    answerSlowly = resolve;
  });
  fake.answer('providers.listConnectedModels', () => slow);
  const older = loadConnectedModels(true);
  fake.answer('providers.listConnectedModels', listOf('b'));
  invalidateModelCache();
  // Lets the newer reading store "b" first, so the older one, no longer the latest generation,
  // hands out the cached list.
  await vi.advanceTimersByTimeAsync(0);
  answerSlowly(listOf('old'));
  expect(idsOf(await older)).toEqual(['b']);

  fake.answer('providers.listConnectedModels', listOf('c'));
  fake.emit('providers.onModelsChanged', 'local');
  await vi.advanceTimersByTimeAsync(0);
  expect(shown.at(-1)).toEqual(['c']);
  stop();
  vi.useRealTimers();
});
