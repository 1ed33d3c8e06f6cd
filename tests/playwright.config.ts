import { defineConfig } from 'playwright/test';

export default defineConfig({
  // A busy machine is no reason to fail.
  retries: process.env.CI ? 1 : 0,
  testDir: './browser',
  outputDir: '../test-results',
  // Each test runs an app of its own, with its browser and its background service.
  workers: 3,
  fullyParallel: true,
  timeout: 60_000,
  expect: { timeout: 10_000 },
  reporter: process.env.PLAYWRIGHT_JSON_OUTPUT_FILE ? [['dot'], ['json']] : 'list',
});
