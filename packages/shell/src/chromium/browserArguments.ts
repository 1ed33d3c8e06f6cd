import type { ShellOptions } from '../contract';

const FEATURES = [
  'IsolatedWebApps',
  'IsolatedWebAppDevMode',
  'DesktopPWAsAdditionalWindowingControls',
  'DesktopPWAsAdditionalWindowingControlsOnMove',
  'DesktopPWAsWindowControlsOverlayWithNoToggle',
];
const ALWAYS = [
  '--remote-debugging-pipe',
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-default-apps',
  '--disable-pinch',
  '--autoplay-policy=no-user-gesture-required',
  '--password-store=basic',
  // Without a graphics card there is no WebGL otherwise.
  '--enable-unsafe-swiftshader',
  `--enable-features=${FEATURES.join(',')}`,
  // The second one would hold back a key's echo until the next frame is drawn.
  '--disable-features=Translate,DeferRendererTasksAfterInput',
];

export function browserArguments(
  profile: string,
  pagePort: number,
  { headless, remoteDebuggingPort }: ShellOptions,
): readonly string[] {
  const onX11 = process.env.DISPLAY ? ['--ozone-platform=x11'] : [];
  const isRoot = process.getuid?.() === 0;
  return [
    ...ALWAYS,
    `--user-data-dir=${profile}`,
    `--disk-cache-dir=${profile}`,
    `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${pagePort}`,
    ...(headless ? ['--headless=new', '--screen-info={1920x1080}'] : onX11),
    ...(remoteDebuggingPort === undefined ? [] : ['--remote-debugging-port=0']),
    // The browser refuses to run as root inside its own sandbox.
    ...(isRoot ? ['--no-sandbox', '--test-type'] : []),
  ];
}
