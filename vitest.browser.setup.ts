import { afterEach } from 'vitest';
import { cleanup } from 'vitest-browser-react';
import { installFakeBridge } from './renderer/app/testing/fakeBridge';

// Some modules subscribe to an event when they are loaded.
installFakeBridge();

afterEach(async () => {
  await cleanup();
  // The code editor speaks through elements of its own, which outlive it.
  for (const voice of document.querySelectorAll('.monaco-aria-container')) voice.remove();
});

// One file that cannot be loaded would cover the page of all tests that follow.
const style = document.createElement('style');
style.textContent = 'vite-error-overlay { display: none !important; }';
document.head.append(style);
