/** A source of numbers from 0 up to 1. The same seed always gives the same ones. */
export function seededRandom(seed: string): () => number {
  let state = 2166136261;
  for (let index = 0; index < seed.length; index += 1) {
    // The state is multiplied after each character, so their order matters too.
    state = Math.imul(state ^ seed.charCodeAt(index), 16777619);
  }
  return () => {
    state = Math.imul(state ^ (state >>> 15), 2246822507);
    state = Math.imul(state ^ (state >>> 13), 3266489909);
    state ^= state >>> 16;
    // `>>> 0` makes the signed state unsigned, which keeps the result at 0 or above and below 1.
    return (state >>> 0) / 2 ** 32;
  };
}

export function seededShuffle<Item>(list: readonly Item[], draw: () => number): Item[] {
  const shuffled = [...list];
  for (let index = shuffled.length - 1; index > 0; index -= 1) {
    // `other` is at most `index`, so places already settled stay untouched.
    const other = Math.floor(draw() * (index + 1));
    [shuffled[index], shuffled[other]] = [shuffled[other] as Item, shuffled[index] as Item];
  }
  return shuffled;
}
