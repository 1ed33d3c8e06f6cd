import { afterEach } from 'vitest';
import { cleanup } from 'vitest-browser-react';

afterEach(() => cleanup());

// One file that cannot be loaded would cover the page of all tests that follow.
const style = document.createElement('style');
style.textContent = 'vite-error-overlay { display: none !important; }';
document.head.append(style);
