/*
 * Runs the agent tests one verbose line each, with 90 seconds per test.
 */
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: { include: ['tests/agents/*.test.ts'], testTimeout: 90_000, reporters: 'verbose' },
});
