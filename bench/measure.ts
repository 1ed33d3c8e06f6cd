/** One measured road: `ratio` to the bare part beneath it, and the `limit` it must keep. */
export interface Measurement {
  readonly name: string;
  readonly ratio: number;
  readonly limit: number;
  readonly detail: string;
}

const file = process.argv[2];
if (file) {
  const { measure } = (await import(`./${file}`)) as { measure(): Promise<Measurement[]> };
  const results = await measure();
  for (const { name, ratio, limit, detail } of results) {
    const verdict = ratio <= limit ? '✓' : '✗';
    console.log(`${verdict} ${name}: ${ratio.toFixed(2)} of at most ${limit} (${detail})`);
  }
  process.exit(results.every(({ ratio, limit }) => ratio <= limit) ? 0 : 1);
}
