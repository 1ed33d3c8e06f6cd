import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './packages/shell/src/chromium/findChromium.ts';

/** A busy machine is no reason to fail. `patience.ts` does the same for `vi.waitFor`. */
const patient = {
  retry: process.env.CI ? 1 : 0,
  testTimeout: 60_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 15_000 } },
};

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
          testTimeout: patient.testTimeout,
        },
      },
      {
        test: {
          name: 'native',
          include: [
            'packages/{state,memory,host,agent-server,shell,local-services,remote-tunnel}/src/**/*.test.ts',
            'main/**/*.test.ts',
            'scripts/**/*.test.ts',
          ],
          pool: 'forks',
          setupFiles: ['./tests/support/patience.ts'],
          ...patient,
        },
      },
      {
        plugins: [react()],
        // The models of the office.
        publicDir: 'renderer/public',
        // What is found only while the tests run is prepared then, and all that had begun must be loaded anew.
        optimizeDeps: {
          include: [
            // The code editor brings an older one.
            '@brenvik/renderer > marked',
            'highlight.js/lib/core',
            'highlight.js/lib/languages/*',
            'monaco-editor/editor',
            'monaco-editor/editor/contrib/suggest/browser/suggestController',
            'monaco-editor/features/*/register',
            'monaco-editor/languages/definitions/*/register',
            'monaco-editor/languages/features/json/register',
            'three',
            'three/examples/jsm/environments/RoomEnvironment.js',
            'three/examples/jsm/geometries/RoundedBoxGeometry.js',
            'three/examples/jsm/loaders/GLTFLoader.js',
            'three/examples/jsm/postprocessing/EffectComposer.js',
            'three/examples/jsm/postprocessing/OutputPass.js',
            'three/examples/jsm/postprocessing/Pass.js',
            'three/examples/jsm/postprocessing/RenderPass.js',
            'three/examples/jsm/utils/BufferGeometryUtils.js',
            'three/examples/jsm/utils/SkeletonUtils.js',
          ],
        },
        test: {
          name: 'browser',
          include: ['renderer/**/*.browser.test.tsx'],
          isolate: false,
          setupFiles: ['./vitest.browser.setup.ts', './tests/support/patience.ts'],
          ...patient,
          browser: {
            enabled: true,
            headless: true,
            // Its links open an editor, and a click that goes astray would find them.
            ui: false,
            screenshotFailures: false,
            // The test tools cannot download a browser of their own everywhere.
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                args: [
                  // A microphone that beeps, and nobody who has to allow it.
                  ...['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
                  '--autoplay-policy=no-user-gesture-required',
                ],
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
