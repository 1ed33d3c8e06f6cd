/** A browser may hold back the sound of a page until the user has clicked there. */
export function wakeContext(context: AudioContext): void {
  if (context.state !== 'suspended') return;
  context.resume().catch(() => {
    // It was closed meanwhile.
  });
}
