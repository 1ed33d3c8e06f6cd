import { execFileSync } from 'node:child_process';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';

/** The system's own Chromium: the test tools cannot download one everywhere. */
const executablePath =
  process.env.BRENVIK_CHROMIUM ??
  execFileSync('sh', ['-c', 'command -v chromium || command -v google-chrome || true'], {
    encoding: 'utf8',
  }).trim();

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'pure',
          include: [
            'packages/{shared-types,remote-protocol,host-core}/src/**/*.test.ts',
            'shared/**/*.test.ts',
            'renderer/**/*.test.ts',
          ],
          isolate: false,
        },
      },
      {
        test: {
          name: 'native',
          include: [
            'packages/{host,agent-server,shell,local-services}/src/**/*.test.ts',
            'main/**/*.test.ts',
            'scripts/**/*.test.ts',
          ],
          pool: 'forks',
          testTimeout: 30_000,
          hookTimeout: 30_000,
        },
      },
      {
        plugins: [react()],
        test: {
          name: 'browser',
          include: ['renderer/**/*.browser.test.tsx'],
          isolate: false,
          setupFiles: ['./vitest.browser.setup.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
