// Runs before anything is drawn, so that the first picture already has the right colours.
// A file of its own: the page allows no script inside the document.
(() => {
  const root = document.documentElement;
  if (location.hash === '#puck') root.dataset.orb = '';
  let mode = null;
  let colors = null;
  try {
    mode = localStorage.getItem('brenvik-theme');
    colors = localStorage.getItem('brenvik-color-theme');
  } catch {
    // Without storage the system decides.
  }
  // As `theme.tsx` reads it: the address knows the colours only of a new window on this computer.
  const isReload = performance.getEntriesByType('navigation')[0]?.type === 'reload';
  const isNews = !isReload && !globalThis.__brenvikWeb;
  const named = isNews && new URLSearchParams(location.search).get('theme');
  const systemIsDark =
    named === 'dark' || (named !== 'light' && matchMedia('(prefers-color-scheme: dark)').matches);
  root.dataset.theme = mode === 'dark' || (mode !== 'light' && systemIsDark) ? 'dark' : 'light';
  const known = ['midnight', 'slate', 'moss', 'ember', 'plum'];
  root.dataset.colorTheme = known.includes(colors) ? colors : 'midnight';
})();
